#include "program/playback/page_pic_playback.h"

#include <QDragEnterEvent>
#include <QHBoxLayout>
#include <QStackedWidget>

#include "program/controls/texts.h"
#include "program/views/dragged_node.h"
#include "program/views/left_splitter.h"
#include "program/views/top_title.h"
#include "support/base/seam.h"

namespace {
constexpr quint32 noPictures = 1509, chooseCamera = 1510, choosePage = 1511, loading = 1507;
}

CPagePicPlayback::CPagePicPlayback(CDunmarrowApp& app)
    : app(app),
      source(app.library),
      leftPane(new CLeftPlayBackPic(app)),
      splitter(new CDlgLeftSplliter(leftPane)),
      title(new CTopTitleDlg(CPage::PicturePlayback)),
      middle(new QStackedWidget),
      thumbnails(new CViewPlayBackPic(shown)),
      detail(new CViewPlayBackPicDetail(shown)),
      pages(new CPicPlayBackBtm)
{
    setAcceptDrops(true);
    middle->addWidget(thumbnails);
    middle->addWidget(detail);
    auto column = new QVBoxLayout;
    column->setSpacing(0);
    column->addWidget(title);
    column->addWidget(middle, 1);
    column->addWidget(pages);
    auto row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(0);
    row->addWidget(leftPane);
    row->addWidget(splitter);
    row->addLayout(column, 1);

    connect(leftPane, &SearchPane::wanted, this, &CPagePicPlayback::QueryPictures);
    connect(leftPane, &SearchPane::nothingSelected, this, [this] {
        if (source.channel().GUID.isEmpty())
            showMessage(LoadText(1231), LoadText(1209), MessageKind::Notice);
        else
            QueryPictures(source.channel());
    });
    connect(thumbnails, &CViewPlayBackPic::enlarge, this, [this](int index) {
        detail->ShowPicture(index);
        middle->setCurrentWidget(detail);
    });
    connect(detail, &CViewPlayBackPicDetail::closed, this, [this] { middle->setCurrentWidget(thumbnails); });
    connect(pages, &CPicPlayBackBtm::pagePicked, this, &CPagePicPlayback::showPage);

    connect(&source, &PictureDay::listed, this, [this] {
        const std::vector<DayPicture>& pictures = source.pictures();
        pages->SetPictures(source.channel().GUName, source.folder(), pictures);
        for (size_t i = 0; i < pictures.size(); i += PicturePages::PageSize) {
            if (source.isReady(pictures[i]))
                pages->SetReady(pictures[i].name());
        }
        say(pictures.empty() ? noPictures : choosePage);
    });
    connect(&source, &PictureDay::arrived, this, [this](const QString& name) {
        pages->SetReady(name);
        shown.load(name);
    });
    // Pages whose first picture is gone have others; choosing them asks once more.
    connect(&source, &PictureDay::ended, this, [this] {
        const std::vector<DayPicture>& pictures = source.pictures();
        for (size_t i = 0; i < pictures.size(); i += PicturePages::PageSize) {
            if (!source.isReady(pictures[i]))
                pages->SetReady(pictures[i].name());
        }
    });
    connect(&source, &PictureDay::failed, this, [this](quint32 text) {
        if (shown.count())
            this->app.failures.tell(source.channel().GUName, text);
        else
            say(text);
    });
    ResetContent();
    ReloadTexts();
}

void CPagePicPlayback::QueryPictures(const VideoRequest& channel)
{
    // The list at the left may be that of another camera by now, which was only looked at.
    const bool isAgain = channel.GUID == source.channel().GUID && channel.GUID != leftPane->placeOf();
    const RecordPlace place = isAgain ? source.server() : leftPane->place();
    if (!channel.isVideo() || !place)
        return;
    if (!channel.may(DeviceRight::Pictures)) {
        showMessage(LoadText(failureText(VodResult::NoRight, true)), LoadText(1209), MessageKind::Notice);
        return;
    }
    shown.clear();
    middle->setCurrentWidget(thumbnails);
    pages->SetPictures(channel.GUName, {}, {});
    say(loading);
    source.open(channel, *place, leftPane->calendar().firstDay());
}

void CPagePicPlayback::showPage(int number)
{
    const auto pictures = pages->pages().page(number);
    middle->setCurrentWidget(thumbnails);
    shown.show({source.channel().GUName, source.date(), source.folder()}, pictures);
    for (const DayPicture& picture : pictures) {
        if (source.isReady(picture))
            shown.load(picture.name());
    }
    source.fetch(pictures);
}

void CPagePicPlayback::say(quint32 text)
{
    note = text;
    thumbnails->SetNote(LoadText(text));
}

void CPagePicPlayback::ReloadTexts()
{
    title->SetTitle(LoadText(653));
    say(note);
}

void CPagePicPlayback::ResetContent()
{
    source.close();
    shown.clear();
    pages->SetPictures({}, {}, {});
    middle->setCurrentWidget(thumbnails);
    say(chooseCamera);
}

void CPagePicPlayback::dragEnterEvent(QDragEnterEvent* event)
{
    const auto dragged = draggedNode(event->mimeData(), app.devices);
    event->setAccepted(dragged && dragged->isVideo());
}

void CPagePicPlayback::dropEvent(QDropEvent*)
{
    leftPane->OpenSelected(); // what is dragged is selected, too
}
