#pragma once

#include <memory>
#include <vector>

#include <QStringList>

#include "support/base/seam.h"

class QAbstractItemView;
class QWidget;

/// A table of texts.
struct Sheet
{
    QString name;
    QStringList headings;
    std::vector<QStringList> rows;
};

/// Writes a workbook with all of its rows: those for which a sheet has no room go on on further ones. On
/// failure error says why, and an older file stays.
bool WriteWorkbook(const QString& path, const Sheet& sheet, QString* error = nullptr);

/// A file is being written as long as the result is kept: whoever ends the program asks before.
extern Seam<std::shared_ptr<void>(const QString& path)> beginExport;

/// Asks for the file to write; empty when the operator gives up.
QString ChooseExportFile(const QString& folder, const QString& fileName, QWidget* parent);

/// Lets the operator save the rows of a list as a workbook, and tells how it went. Names need no extension.
/// An empty list does nothing.
void ExportListToExcel(const QAbstractItemView& list, const QString& folder, const QString& fileName,
                       const QString& sheetName);
