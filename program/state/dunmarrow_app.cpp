#include "program/state/dunmarrow_app.h"

#include <QLibraryInfo>

#include "program/controls/texts.h"
#include "program/controls/window_messages.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// The language of the client that has only one.
constexpr int singleLanguage = 1;
} // namespace

CDunmarrowApp::CDunmarrowApp()
    : client(InitilLibInstance().release()),
      addresses(std::make_shared<AddressFinder>()),
      library(*client),
      settings(ReadSysConfig()),
      deviceTree(library, devices),
      stationTree(library, stations),
      fleet(devices, settings,
            {.address = addressLookup(),
             .remark = [&library = library](const VideoRequest& vehicle) -> std::optional<QString> {
                 const auto remark = QueryGuidRemark(library, vehicle);
                 return remark ? std::optional(*remark) : std::nullopt;
             }}),
      linkage(devices, settings, log),
      events(devices, settings),
      intake(library, fleet, linkage, events),
      videos(library),
      recorder(devices, settings, videos, log),
      cameras(library),
      locks(library, devices, deviceTree, events, intake, settings),
      drivers(locks, events),
      lockOrders(*this),
      map(settings, GisMapServerAddressVerifyW),
      initialQuery(*this),
      editions(ReadFactoryConfig())
{
    GisInitLib();
    connect(&map, &MapChoice::optionsChanged, this, [this](const GIS_LIB_OPTION& options) {
        GisSetMapLibOpction(options);
        addresses->setService(options.addressService);
        fleet.FindAddresses();
    });
    // They may have changed while the connection was lost.
    connect(&deviceTree, &DeviceTree::loaded, this, [this] { LoadStations(); });
    connect(&linkage, &AlarmLinkage::RequestAlarmRecord, &recorder, &AlarmRecorder::RequestAlarmRecord);
    connect(&initialQuery, &InitialQuery::finished, &plans, &PreviewPlans::read);
    SetCmdTimeOut(library, 10s);
    linkage.setProjects(ReadAlarmSet());
    fleet.setRemarkKeys(RemarkKeys::of(editions));
    LoadLanguage(settings.languageIndex);
}

CDunmarrowApp::~CDunmarrowApp()
{
    addresses->stop();
    CancelWaitting(library);
    RequestLogout(library);
    GisReleaseLib();
}

void CDunmarrowApp::LibraryEnd::operator()(LibInstance* library) const
{
    if (waitForBackground(1s))
        return delete library;
    // Whoever still waits for a name server needs it until the process ends.
    static auto& kept = *new std::vector<LibInstance*>;
    kept.push_back(library);
}

std::function<QString(double lng, double lat)> CDunmarrowApp::addressLookup() const
{
    return [finder = addresses](double lng, double lat) { return finder->find(lng, lat); };
}

std::vector<EditionLanguageEntry> CDunmarrowApp::languages() const
{
    std::vector<EditionLanguageEntry> offered;
    const bool isSingle = settings.clientMode == ClientMode::SingleMap;
    for (int index = isSingle ? singleLanguage : 0;; ++index) {
        const EditionLanguageEntry* entry = FindEdition(editions, settings.clientMode, index);
        if (!entry)
            break;
        offered.push_back(*entry);
        if (isSingle)
            break;
    }
    return offered;
}

void CDunmarrowApp::LoadLanguage(int languageIndex)
{
    const std::vector<EditionLanguageEntry> offered = languages();
    const auto chosen =
        std::ranges::find(offered, languageIndex + 1, [](const auto& entry) { return entry.sequence; });
    if (offered.empty()) {
        qWarning("There is no language for client mode %d", settings.clientMode);
        current = StartEdition();
    } else {
        current = chosen == offered.end() ? offered.front() : *chosen;
        settings.languageIndex = current.sequence - 1;
    }
    if (!setLanguageFile(current.languageXML))
        qWarning("The language file %s cannot be read", qPrintable(current.languageXML));
    if (!GisSetLanguageXmlW(current.MapLanguageXML))
        qWarning("The language file %s cannot be read", qPrintable(current.MapLanguageXML));
    loadQtTexts();
    map.setEdition(&current);
    sendToAllWindows(ReloadTextsMessage);
}

void CDunmarrowApp::loadQtTexts()
{
    QCoreApplication::removeTranslator(&qtTexts);
    if (current.sequence != 1)
        return; // Qt itself speaks English
    if (qtTexts.load(u"qtbase_zh_CN"_s, QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(&qtTexts);
    else
        qWarning("Qt's Chinese texts are not installed");
}

void CDunmarrowApp::tellFailure(const Words& subject, const OrderResult& order, quint32 notDone)
{
    const Words why = [this, order] { return whyNotDone(order, edition().ErrorReport); };
    if (order.end == OrderEnd::Unknown)
        failures.tell(subject, why);
    else
        failures.tell(subject, notDone, why);
}

void CDunmarrowApp::LoadStations(bool anew)
{
    if (settings.clientMode == ClientMode::Locks)
        stationTree.load(login.user + u'-' + login.server, anew);
}

void CDunmarrowApp::SignOut()
{
    if (!login.user.isEmpty())
        log.AddOperationLog(LogType::Operation, LoadText(229), LoadText(235));
    initialQuery.stop();
    recorder.stop();
    emit deliveries.withdrawn();
    cameras.leave([this] { deliveries.afterAll(this, [this] { endSession(); }); });
}

void CDunmarrowApp::endSession()
{
    orders.withdraw();
    CancelWaitting(library);
    logout.start(
        [&library = library] {
            RequestLogout(library);
            return true;
        },
        [this](bool) {
            intake.reset(); // what came until the end
            recorder.stop();
            deviceTree.clear();
            stationTree.clear();
            specialities = {};
            GisClearMapData(MapData::Everything);
            lockOrders.clear();
            drivers.clear();
            locks.clear();
            login = {};
            sendToAllWindows(ResetContentMessage);
            log.setUser({}); // what was cut short is still the user's
            emit signedOut();
        });
}
