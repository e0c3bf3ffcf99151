#pragma once

class CChildView;
class CDunmarrowApp;
class CPageLocalParam;
class CPageRemoteParam;

/// Makes every page of the main window. A new page is one line here.
void addPages(CChildView& view, CDunmarrowApp& app);
/// The same for the administration window.
void addSettingsPages(CPageLocalParam& window, CDunmarrowApp& app);
/// The same for the window with the settings of a device.
void addDevicePages(CPageRemoteParam& window, CDunmarrowApp& app);
