#pragma once

#include "UIFramework/Widgets/Notice.h"

#include <QTableWidget>

#include <vector>

struct SGridColumn {
    QString heading;
    int width = 100; // in pixels
    enum EKind { Text, Number, Check } kind = Text;
    bool isStretched = false; // takes the width that is left; one column of a grid
};

// Rows of texts that the user can select, and of marks to set.
class CGrid : public QTableWidget {
public:
    explicit CGrid(QWidget* parent = nullptr);

    CNotice<int> onSelect { this }; // the row that the user clicked or went to
    CNotice<int> onDoubleClick { this }; // or Enter
    CNotice<int, int> onCheck { this }; // row and column of a mark that the user changed

    void SetColumns(const std::vector<SGridColumn>& columns);
    void SetRowCount(int count);
    int AddRow(const QStringList& texts);
    void RemoveRows() { SetRowCount(0); }
    void SetText(int row, int column, const QString& text);
    QString GetText(int row, int column) const;
    void SetColours(int row, int column, const QColor& background, bool isBold = false);
    void SetIcon(int row, int column, int sharedIcon);
    void SetChecked(int row, int column, bool isChecked);
    bool IsChecked(int row, int column) const;
    // While off, the rows can only be read.
    void AllowEntry(bool isAllowed);

protected:
    void focusInEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QTableWidgetItem& GetItem(int row, int column);

    std::vector<SGridColumn> m_columns;
    bool m_isEntryAllowed = true;
};
