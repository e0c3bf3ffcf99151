#include "program/controls/spreadsheet.h"

#include <xlsxwriter.h>

#include <QAbstractItemView>
#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

#include "program/controls/file_dialog.h"
#include "program/controls/texts.h"
#include "support/base/background.h"
#include "support/base/files.h"
#include "support/base/seam.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
/// Without blanks and what a sheet's name must not have.
QByteArray sheetName(QString name)
{
    constexpr qsizetype longest = 31;
    name.removeIf([](QChar character) { return character.isSpace() || u"[]:*?/\\'"_s.contains(character); });
    return shortened(name, longest).toUtf8();
}

void writeRow(lxw_worksheet* sheet, lxw_row_t row, const QStringList& texts, lxw_format* format)
{
    constexpr qsizetype longestCell = 32767;
    for (int column = 0; column < texts.size(); ++column)
        worksheet_write_string(sheet, row, lxw_col_t(column),
                               shortened(texts[column], longestCell).toUtf8().constData(), format);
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
    const QByteArray name = sheetName(content.name);
    lxw_worksheet* sheet = workbook_add_worksheet(workbook, name.isEmpty() ? nullptr : name.constData());
    if (!sheet) // the library refuses the name
        sheet = workbook_add_worksheet(workbook, nullptr);
    lxw_format* bold = workbook_add_format(workbook);
    format_set_bold(bold);

    for (int column = 0; column < content.headings.size(); ++column)
        worksheet_set_column(sheet, lxw_col_t(column), lxw_col_t(column), columnWidth(content, column),
                             nullptr);
    worksheet_freeze_panes(sheet, 1, 0);
    writeRow(sheet, 0, content.headings, bold);
    for (size_t row = 0; row < content.rows.size(); ++row)
        writeRow(sheet, lxw_row_t(row + 1), content.rows[row], nullptr);

    if (const lxw_error result = workbook_close(workbook); result != LXW_NO_ERROR) {
        if (error)
            *error = QString::fromUtf8(lxw_strerror(result));
        return false;
    }
    constexpr qint64 largest = 1 << 30;
    const auto finished = readFile(draft, largest);
    return finished && writeFile(path, *finished, error);
}

QString ChooseExportFile(const QString& folder, const QString& fileName, QWidget* parent)
{
    CFileDialogExtend dialog(parent);
    dialog.setNameFilters({u"Excel (*.xlsx)"_s, u"* (*)"_s});
    QDir().mkpath(folder);
    return dialog.chooseFileToSave(folder, fileName, u"xlsx"_s);
}

void ExportListToExcel(const QAbstractItemView& list, const QString& folder, const QString& fileName,
                       const QString& sheetName)
{
    const QAbstractItemModel& model = *list.model();
    if (model.rowCount() == 0)
        return;
    Sheet sheet{sheetName, {}, {}};
    for (int column = 0; column < model.columnCount(); ++column)
        sheet.headings.append(model.headerData(column, Qt::Horizontal).toString());
    for (int row = 0; row < model.rowCount(); ++row) {
        QStringList& texts = sheet.rows.emplace_back();
        for (int column = 0; column < model.columnCount(); ++column) {
            const QModelIndex cell = model.index(row, column);
            const QString text = cell.data().toString();
            texts.append(text.isEmpty() ? cell.data(Qt::AccessibleTextRole).toString()
                                        : text); // of a picture
        }
    }

    const QString path = ChooseExportFile(folder, fileName, list.window());
    if (path.isEmpty())
        return;
    runInBackground([path, sheet = std::move(sheet)] {
        QString error;
        const bool replaces = QFileInfo::exists(path);
        const bool written = WriteWorkbook(path, sheet, &error);
        callOnGuiThread([=] {
            if (written)
                showMessage(fillText(u"%s: %s!"_s, {LoadText(1250), path}), LoadText(1209),
                            MessageKind::Notice);
            else
                showMessage(LoadText(replaces ? 1248 : 1230) + u'\n' + path + u'\n' + error, LoadText(1209),
                            MessageKind::Notice);
        });
    });
}
