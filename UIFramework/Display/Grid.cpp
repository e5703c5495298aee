/*
 * Wraps a table widget as a list of rows with single selection and optional check marks. Qt's cell
 * signals are turned into the notices onSelect, onDoubleClick and onCheck. The methods that change
 * cells block the table's signals meanwhile, so that onCheck does not answer to the program's own
 * changes. Cells are made on first use by GetItem, which takes alignment and flags from the
 * column's kind; SetColumns therefore has to come before the rows are filled.
 */
#include "UIFramework/Display/Grid.h"

#include "UIFramework/Display/SharedIcons.h"
#include "UIFramework/Widgets/Focus.h"
#include "UIFramework/Widgets/Look.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QSignalBlocker>

#include <algorithm>

CGrid::CGrid(QWidget* parent)
    : QTableWidget(parent)
{
    setShowGrid(false);
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
    setEditTriggers(NoEditTriggers);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setWordWrap(false);
    setTabKeyNavigation(false);
    setIconSize(QSize(16, 16));
    verticalHeader()->hide();
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    verticalHeader()->setDefaultSectionSize(22);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setSectionsClickable(false);
    horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter | Qt::Alignment(Qt::TextWordWrap));
    // This signal also comes when only the column changes, and with row -1 when no cell is current
    // any more. Neither counts as selecting a row.
    connect(this, &QTableWidget::currentCellChanged, this, [this](int row, int, int previousRow) {
        if (row >= 0 && row != previousRow)
            onSelect(row);
    });
    connect(this, &QTableWidget::cellActivated, this, [this](int row) { onDoubleClick(row); });
    // Any change of a cell ends up here, its text and colours included, so only columns of marks
    // are passed on.
    connect(this, &QTableWidget::cellChanged, this, [this](int row, int column) {
        if (m_columns[std::size_t(column)].kind == SGridColumn::Check)
            onCheck(row, column);
    });
}

void CGrid::SetColumns(const std::vector<SGridColumn>& columns)
{
    // Stored before the table gets its columns, since the handlers and GetItem look up the kind by
    // column number.
    m_columns = columns;
    setColumnCount(int(columns.size()));
    bool isBroken = false;
    for (int index = 0; index < columnCount(); ++index) {
        const SGridColumn& column = columns[std::size_t(index)];
        auto* heading = new QTableWidgetItem(column.heading);
        const auto side = column.kind == SGridColumn::Number ? Qt::AlignRight : Qt::AlignLeft;
        heading->setTextAlignment(side | Qt::AlignVCenter | Qt::Alignment(Qt::TextWordWrap));
        setHorizontalHeaderItem(index, heading);
        setColumnWidth(index, column.width);
        const int headingWidth = QFontMetrics(GetLookFont(11, true)).horizontalAdvance(column.heading);
        // One heading that is too wide makes the whole header two lines high. At a width of 100, a
        // heading of 95 pixels exceeds the 92 that count as usable. A stretched column is left out
        // because its final width is not known here.
        isBroken = isBroken || (!column.isStretched && headingWidth > column.width - 8);
        horizontalHeader()->setSectionResizeMode(index, column.isStretched ? QHeaderView::Stretch : QHeaderView::Fixed);
    }
    horizontalHeader()->setFixedHeight(isBroken ? 34 : 22);
}

void CGrid::SetRowCount(int count)
{
    // Removing rows can change the current cell; with the signals blocked this does not reach
    // onSelect.
    const QSignalBlocker blocker(this);
    setRowCount(count);
}

int CGrid::AddRow(const QStringList& texts)
{
    const int row = rowCount();
    SetRowCount(row + 1);
    // Goes by the columns, not the texts: value() gives an empty string where the list is too
    // short, and surplus texts are ignored. Afterwards each cell of the row exists.
    for (int column = 0; column < columnCount(); ++column)
        SetText(row, column, texts.value(column));
    return row;
}

// Returns the cell and makes it if needed; the table owns it. Callers must block the signals
// first, because setItem reports a changed cell. A column that was not set up makes at() throw.
QTableWidgetItem& CGrid::GetItem(int row, int column)
{
    if (auto* existing = item(row, column))
        return *existing;
    auto* created = new QTableWidgetItem;
    const auto kind = m_columns.at(std::size_t(column)).kind;
    created->setTextAlignment((kind == SGridColumn::Number ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
    if (kind == SGridColumn::Check) {
        // A mark made while entry is off must be locked as well, which is why AllowEntry keeps its
        // state in a member.
        created->setFlags(created->flags().setFlag(Qt::ItemIsUserCheckable, m_isEntryAllowed));
        created->setCheckState(Qt::Unchecked);
    }
    setItem(row, column, created);
    return *created;
}

void CGrid::SetText(int row, int column, const QString& text)
{
    const QSignalBlocker blocker(this);
    GetItem(row, column).setText(text);
}

QString CGrid::GetText(int row, int column) const
{
    // A cell that was never filled has no item and reads as empty; reading does not create one.
    const auto* found = item(row, column);
    return found != nullptr ? found->text() : QString();
}

void CGrid::SetColours(int row, int column, const QColor& background, bool isBold)
{
    const QSignalBlocker blocker(this);
    auto& cell = GetItem(row, column);
    cell.setBackground(background);
    cell.setFont(GetLookFont(11, isBold));
}

void CGrid::SetIcon(int row, int column, int sharedIcon)
{
    const QSignalBlocker blocker(this);
    GetItem(row, column).setIcon(CSharedIcons::GetIcon(sharedIcon));
}

void CGrid::SetChecked(int row, int column, bool isChecked)
{
    const QSignalBlocker blocker(this);
    GetItem(row, column).setCheckState(isChecked ? Qt::Checked : Qt::Unchecked);
}

bool CGrid::IsChecked(int row, int column) const
{
    const auto* found = item(row, column);
    // A mark without an item counts as not set.
    return found != nullptr && found->checkState() == Qt::Checked;
}

void CGrid::AllowEntry(bool isAllowed)
{
    m_isEntryAllowed = isAllowed;
    const QSignalBlocker blocker(this);
    for (int column = 0; column < columnCount(); ++column) {
        if (m_columns[std::size_t(column)].kind != SGridColumn::Check)
            continue;
        // Changes the marks that exist and creates the others on the way. SetChecked still works
        // while entry is off, as the flag only concerns the user.
        for (int row = 0; row < rowCount(); ++row)
            GetItem(row, column).setFlags(GetItem(row, column).flags().setFlag(Qt::ItemIsUserCheckable, isAllowed));
    }
    viewport()->update();
}

void CGrid::keyPressEvent(QKeyEvent* event)
{
    // Nobody sees which cell of the selected row is the current one.
    const auto mark = std::ranges::find(m_columns, SGridColumn::Check, &SGridColumn::kind);
    // The base class lets the space bar act on the current cell, so the first column of marks is
    // made current beforehand. The row stays the same, so onSelect is not raised.
    if (event->key() == Qt::Key_Space && mark != m_columns.end())
        setCurrentCell(currentRow(), int(mark - m_columns.begin()));
    QTableWidget::keyPressEvent(event);
}

void CGrid::focusInEvent(QFocusEvent* event)
{
    // On getting the focus, the base class may make a cell current by itself, which would look
    // like a choice of the user to onSelect. Its handler therefore runs inside the helper.
    FocusWithoutSelecting(*this, [&] { QTableWidget::focusInEvent(event); });
}
