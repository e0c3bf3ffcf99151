#include "program/controls/spreadsheet.h"

#include <algorithm>

#include <xlsxwriter.h>
#include <zlib.h>

#include <QAbstractItemView>
#include <QDir>
#include <QFileInfo>
#include <QPointer>
#include <QTemporaryDir>

#include "program/controls/file_dialog.h"
#include "program/controls/list_copy.h"
#include "program/controls/texts.h"
#include "support/base/background.h"
#include "support/base/files.h"
#include "support/base/seam.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

Seam<std::shared_ptr<void>(const QString&)> beginExport;

namespace {
constexpr size_t mostRows = 1'048'575; ///< of a sheet, below its headings

/// Without blanks and what a sheet's name must not have.
QByteArray sheetName(QString name, int number)
{
    constexpr qsizetype longest = 31;
    name.removeIf([](QChar character) { return character.isSpace() || u"[]:*?/\\'"_s.contains(character); });
    const QString end = number == 1 ? QString() : u"-%1"_s.arg(number);
    return (shortened(name, longest - end.size()) + end).toUtf8();
}

/// Whether the library takes all of them.
bool writeRow(lxw_worksheet* sheet, lxw_row_t row, const QStringList& texts, lxw_format* format)
{
    constexpr qsizetype longestCell = 32767;
    bool isWritten = true;
    for (int column = 0; column < texts.size(); ++column)
        isWritten &= worksheet_write_string(sheet, row, lxw_col_t(column),
                                            shortened(texts[column], longestCell).toUtf8().constData(),
                                            format) == LXW_NO_ERROR;
    return isWritten;
}

double columnWidth(const Sheet& content, int column)
{
    constexpr qsizetype narrowest = 8, widest = 60, looked = 200;
    // Chinese characters are twice as wide.
    const auto width = [](const QString& text) { return toGbk(text).size(); };
    qsizetype widestText = std::max(narrowest, width(content.headings[column]));
    for (size_t row = 0; row < std::min<size_t>(content.rows.size(), looked); ++row)
        widestText = std::max(widestText, width(content.rows[row].value(column)));
    return double(std::min(widestText, widest) + 2);
}
/// A sheet with its headings, which stay in view.
lxw_worksheet* addSheet(lxw_workbook* workbook, const Sheet& content, int number)
{
    const QByteArray name = sheetName(content.name, number);
    lxw_worksheet* sheet = workbook_add_worksheet(workbook, name.isEmpty() ? nullptr : name.constData());
    if (!sheet) // the library refuses the name
        sheet = workbook_add_worksheet(workbook, nullptr);
    if (!sheet)
        return nullptr;
    lxw_format* bold = workbook_add_format(workbook);
    format_set_bold(bold);
    for (int column = 0; column < content.headings.size(); ++column)
        worksheet_set_column(sheet, lxw_col_t(column), lxw_col_t(column), columnWidth(content, column),
                             nullptr);
    worksheet_freeze_panes(sheet, 1, 0);
    return writeRow(sheet, 0, content.headings, bold) ? sheet : nullptr;
}

/// Writes the rows on as many sheets as they need, and returns how many sheets; 0 on a failure.
int writeSheets(lxw_workbook* workbook, const Sheet& content)
{
    lxw_worksheet* sheet = nullptr;
    int sheets = 0;
    for (size_t row = 0; row < std::max<size_t>(content.rows.size(), 1); ++row) {
        const size_t place = row % mostRows;
        if (place == 0 && !(sheet = addSheet(workbook, content, ++sheets)))
            return 0;
        if (row < content.rows.size() && !writeRow(sheet, lxw_row_t(place + 1), content.rows[row], nullptr))
            return 0;
    }
    return sheets;
}

/// How many rows a sheet has in a finished workbook, which is a ZIP file.
qsizetype countRows(const QByteArray& workbook, int sheet)
{
    const QByteArray name = "xl/worksheets/sheet" + QByteArray::number(sheet) + ".xml", row = "</row>";
    const qsizetype place = workbook.indexOf(name);
    if (place < 0)
        return 0;
    const qsizetype begin = place + name.size();
    z_stream stream{};
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(workbook.constData() + begin));
    stream.avail_in = uInt(workbook.size() - begin);
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK)
        return 0;
    qsizetype rows = 0, kept = 0; // the end of a piece may be the beginning of a row's
    QByteArray piece(1 << 16, 0);
    for (int result = Z_OK; result == Z_OK;) {
        stream.next_out = reinterpret_cast<Bytef*>(piece.data() + kept);
        stream.avail_out = uInt(piece.size() - kept);
        result = inflate(&stream, Z_NO_FLUSH);
        const QByteArrayView text(piece.constData(), piece.size() - qsizetype(stream.avail_out));
        rows += text.count(row);
        kept = std::min(text.size(), row.size() - 1);
        std::memmove(piece.data(), text.data() + text.size() - kept, size_t(kept));
    }
    inflateEnd(&stream);
    return rows;
}

/// The library doesn't tell when there was no room for its own files.
bool isComplete(const QByteArray& workbook, int sheets, const Sheet& content)
{
    const auto isWritten = [](const QStringList& texts) { // rows without any text are left out
        return std::ranges::any_of(texts, [](const QString& text) { return !text.isEmpty(); });
    };
    qsizetype missing = std::ranges::count_if(content.rows, isWritten) + sheets * isWritten(content.headings);
    for (int sheet = 1; sheet <= sheets; ++sheet)
        missing -= countRows(workbook, sheet);
    return missing == 0;
}
} // namespace

bool WriteWorkbook(const QString& path, const Sheet& content, QString* error)
{
    // The library writes files of its own; the finished one is then put in place at once.
    const QTemporaryDir folder;
    const QString draft = folder.filePath(u"workbook.xlsx"_s);
    const QByteArray draftName = QFile::encodeName(draft);
    QByteArray folderName = QFile::encodeName(folder.path());
    lxw_workbook_options options{LXW_TRUE, folderName.data(), LXW_FALSE};
    lxw_workbook* workbook = workbook_new_opt(draftName.constData(), &options);
    const int sheets = writeSheets(workbook, content);
    const lxw_error result = workbook_close(workbook);

    constexpr qint64 largest = 1 << 30;
    const auto finished = readFile(draft, largest);
    if (!sheets || result != LXW_NO_ERROR || !finished || !isComplete(*finished, sheets, content)) {
        if (error)
            *error = fillText(LoadText(2640), {QDir::tempPath()});
        return false;
    }
    return writeFile(path, *finished, error);
}

QString ChooseExportFile(const QString& folder, const QString& fileName, QWidget* parent)
{
    CFileDialogExtend dialog(parent);
    dialog.setNameFilters({u"Excel (*.xlsx)"_s, u"* (*)"_s});
    QDir().mkpath(folder);
    return dialog.chooseFileToSave(folder, fileName, u"xlsx"_s);
}

/// Writes it in the background, and tells how that went.
static void save(const QString& path, Sheet sheet, std::shared_ptr<void> running)
{
    runInBackground([path, sheet = std::move(sheet), running = std::move(running)]() mutable {
        QString error;
        const bool replaces = QFileInfo::exists(path);
        const bool written = WriteWorkbook(path, sheet, &error);
        callOnGuiThread([=, running = std::move(running)]() mutable {
            running.reset();
            if (written)
                showMessage(fillText(u"%s: %s!"_s, {LoadText(1250), path}), LoadText(1209),
                            MessageKind::Notice);
            else
                showMessage(LoadText(replaces ? 1248 : 1230) + u'\n' + path + u'\n' + error, LoadText(1209),
                            MessageKind::Notice);
        });
    });
}

void ExportListToExcel(const QAbstractItemView& list, const QString& folder, const QString& fileName,
                       const QString& sheetName)
{
    if (list.model()->rowCount() == 0)
        return;
    const QPointer<ListCopy> copy = new ListCopy(list.model());
    const QString path = ChooseExportFile(folder, fileName, list.window());
    if (path.isEmpty())
        delete copy;
    else if (copy)
        copy->whenDone([=, running = beginExport(path)](Sheet sheet) {
            sheet.name = sheetName;
            save(path, std::move(sheet), running);
        });
}
