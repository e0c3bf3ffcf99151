#pragma once

class CChildView;
class CDunmarrowApp;

/// Makes every page of the main window. A new page is one line here.
void addPages(CChildView& view, CDunmarrowApp& app);
