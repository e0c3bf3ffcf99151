#pragma once

class CChildView;
class CDunmarrowApp;
class CPageLocalParam;

/// Makes every page of the main window. A new page is one line here.
void addPages(CChildView& view, CDunmarrowApp& app);
/// The same for the administration window.
void addSettingsPages(CPageLocalParam& window, CDunmarrowApp& app);
