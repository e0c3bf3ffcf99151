#pragma once

#include <functional>
#include <vector>

#include <QWidget>

class CColorStatic;
class CPngButton;
class QCompleter;
class QLineEdit;

/// The search above a tree. What was found is selected there; of several, the operator chooses from a list.
class TreeSearch : public QWidget
{
    Q_OBJECT

public:
    struct Match
    {
        QString name;
        QString id;
    };
    struct Tree
    {
        QWidget* view;
        quint32 hint;         ///< text that says what can be found
        quint32 nothingFound; ///< text
        /// Everything that contains the text, at most so many, from the top of the tree.
        std::function<std::vector<Match>(const QString& text, int most)> find;
        /// Brings one of them into view; it may be gone by now.
        std::function<void(const QString& id)> select;
    };
    explicit TreeSearch(Tree tree);

    /// Enter was pressed in the window: searches if the text has the focus, else false.
    bool onEnter();

    void ReloadTexts();
    void ResetContent();

private:
    void search();

    const Tree tree;
    QLineEdit* text;
    CPngButton* button;
    CColorStatic* nothingFound;
    QCompleter* matches; ///< lists what was found below the text
};
