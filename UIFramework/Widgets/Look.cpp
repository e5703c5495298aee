/*
 * Gives a widget tree one look: ApplyLook sets a CLookStyle and over it the sheet, which together
 * reach the children. The sheet picks out labels, widgets, entries and buttons by properties such
 * as kind, bad and main. SetLookProperty changes one of these and makes the toolkit match the
 * rules again. The font functions and DrawChevron serve code that sets fonts or paints by itself,
 * such as CListBox, CChoiceBox and CLookStyle.
 */
#include "UIFramework/Widgets/Look.h"

#include "UIFramework/Widgets/LookStyle.h"

#include <QApplication>
#include <QPainter>
#include <QStyle>
#include <QVariant>
#include <QWidget>

namespace {

// The colours repeat those of Colours by hand: #1B5E9E is Accent, so a change belongs in both.
// Focus widens a border from 1px to 2px and takes 1px off the side padding, so that text stays in
// place: 1 + 2 = 2 + 1 in a line edit, 1 + 4 = 2 + 3 in a combo box. Of equally specific rules the
// later wins, so :focus would turn a bad entry blue without the rule for both. combobox-popup: 0
// lets setMaxVisibleItems take effect. No rule names ::indicator or ::branch, which leaves those
// to CLookStyle.
constexpr char16_t Sheet[] = uR"(
* { font: 11px "Liberation Sans"; color: #1F2933; }
QWidget[kind="page"] { background: #F1F4F6; }
QWidget[kind="band"] { background: #FFFFFF; }
QWidget[kind="lines"] { background: #D3DAE0; }
QLabel[kind="soft"] { color: #52616F; }
QLabel[kind="strong"] { font-weight: bold; }
QLabel[kind="title"] { font: bold 16px "Liberation Sans"; }
QLabel[kind="name"] { font: bold 13px "Liberation Sans"; }
QLabel[kind="chip"] { background: #EDF0F3; border-radius: 2px; padding: 0 4px; }
QLabel[kind="chipStrong"] { background: #EDF0F3; border-radius: 2px; font-weight: bold; }
QLabel[kind="chipWarning"] { background: #FDEFD0; border-radius: 2px; color: #9C4508; font-weight: bold; }
QLabel[kind="notice"] { background: #FDEFD0; color: #9C4508; padding: 5px 10px; }
QLabel[kind="chipAlarm"] { background: #C0271D; border-radius: 2px; color: white; font-weight: bold; }
QLabel:disabled { color: #7C8A97; }

QGroupBox {
    background: #FFFFFF; border: 1px solid #D3DAE0; border-radius: 3px; margin: 1px 2px 2px 2px;
    font-weight: bold; color: #52616F;
}
QGroupBox::title {
    subcontrol-origin: border; subcontrol-position: top left; left: 7px; top: 2px; padding-bottom: 2px;
    background: transparent;
}

QPushButton { background: #FFFFFF; border: 1px solid #788896; border-radius: 3px; padding: 0; }
QPushButton:hover { background: #E1ECF6; }
QPushButton:pressed, QPushButton:checked { background: #E1ECF6; border-color: #1B5E9E; }
QPushButton:disabled { background: transparent; border-color: #D3DAE0; color: #7C8A97; }
QPushButton[main="true"]:enabled { background: #1B5E9E; border-color: #1B5E9E; color: white; font-weight: bold; }
QPushButton:focus { border: 2px solid #1B5E9E; }
QPushButton[main="true"]:focus { border-color: #1F2933; }
QToolButton { border: 1px solid transparent; border-radius: 3px; }
QToolButton:hover { background: #E1ECF6; }
QToolButton:pressed, QToolButton:checked { background: #E1ECF6; border-color: #C3DAF0; }
QToolButton:focus { border-color: #1B5E9E; }

QLineEdit, QComboBox, QAbstractSpinBox {
    background: #FFFFFF; border: 1px solid #788896; border-radius: 2px; padding: 0 4px;
    selection-background-color: #1B5E9E; selection-color: white;
}
QLineEdit { padding: 0 2px 1px 2px; }
QComboBox { combobox-popup: 0; }
QComboBox QLineEdit, QAbstractSpinBox QLineEdit { border: 0; padding: 0; }
QLineEdit[bad="true"] { border-color: #C0271D; }
QLineEdit:disabled, QComboBox:disabled, QAbstractSpinBox:disabled { background: #EDF0F3; border-color: #D3DAE0; color: #52616F; }
QLineEdit[readOnly="true"] { background: #EDF0F3; border-color: #EDF0F3; }
QLineEdit:focus, QComboBox:focus, QAbstractSpinBox:focus { border: 2px solid #1B5E9E; }
QLineEdit:focus { padding: 0 1px; }
QComboBox:focus, QAbstractSpinBox:focus { padding: 0 3px; }
QLineEdit[bad="true"]:focus { border-color: #C0271D; }
QComboBox::drop-down { border: 0; width: 16px; }
QAbstractSpinBox::up-button, QAbstractSpinBox::down-button { border: 0; width: 16px; }
QComboBox QAbstractItemView { background: #FFFFFF; border: 1px solid #788896; }

QCheckBox:focus, QRadioButton:focus { outline: 1px solid #1B5E9E; }
QCheckBox:disabled, QRadioButton:disabled { color: #7C8A97; }

QProgressBar { background: #EDF0F3; border: 1px solid #D3DAE0; }
QProgressBar::chunk { background: #1B5E9E; }

QTreeView, QListView, QTableView { background: #FFFFFF; border: 1px solid #D3DAE0; outline: 0; }
QListView:focus, QTableView:focus { border-color: #1B5E9E; }
QTreeView { border: 0; }
QTreeView::item, QListView::item { height: 18px; }
QTreeView::item:selected, QListView::item:selected, QTableView::item:selected {
    background: #C3DAF0; color: #1F2933;
}
QTreeView::item:selected:focus, QListView::item:selected:focus { background: #1B5E9E; color: white; }
QHeaderView { background: #EDF0F3; }
QHeaderView::section {
    background: #EDF0F3; border: 0; border-right: 1px solid #D3DAE0; border-bottom: 1px solid #D3DAE0; padding: 0 3px;
    font-weight: bold; color: #52616F;
}

QScrollArea { border: 0; }
QScrollBar:vertical { background: transparent; width: 10px; }
QScrollBar:horizontal { background: transparent; height: 10px; }
QScrollBar::handle { background: #AEB9C2; border-radius: 3px; margin: 2px; }
QScrollBar::handle:vertical { min-height: 24px; }
QScrollBar::handle:horizontal { min-width: 24px; }
QScrollBar::handle:hover { background: #788896; }
QScrollBar::add-line, QScrollBar::sub-line { width: 0; height: 0; }
QScrollBar::add-page, QScrollBar::sub-page { background: transparent; }
QSplitter::handle { background: #D3DAE0; }
QMenu { background: #FFFFFF; border: 1px solid #788896; padding: 2px; }
QMenu::item { padding: 4px 20px 4px 12px; }
QMenu::item:selected { background: #C3DAF0; }
QToolTip { background: #1F2933; color: white; border: 0; padding: 3px 6px; }
)";

}

void ApplyLook(QWidget& root)
{
    auto* style = new CLookStyle;
    // A widget does not own its style, and its children use it to their end.
    QObject::connect(&root, &QObject::destroyed, style, &QObject::deleteLater);
    // A style alone stays with the widget it is set on. The sheet passes down to the children and
    // takes the style beneath it along.
    root.setStyle(style);
    root.setStyleSheet(QStringView(Sheet).toString());
}

QFont GetLookFont(int pixels, bool isBold)
{
    QFont font(QStringLiteral("Liberation Sans"));
    // Pixels, as in the sheet: GetLookFont(11) equals its base font, GetLookFont(16, true) its
    // title.
    font.setPixelSize(pixels);
    font.setBold(isBold);
    return font;
}

QFont GetListFont()
{
    // Of fixed width, so that blanks line up columns. CListBox repeats name and size in its own
    // sheet, so both must change together.
    QFont font(QStringLiteral("Liberation Mono"));
    font.setPixelSize(11);
    return font;
}

void SetLookProperty(QWidget& widget, const char* name, const QVariant& value)
{
    // A property never set holds an invalid value, which differs from false, so a first false
    // still goes through.
    if (widget.property(name) == value)
        return;
    widget.setProperty(name, value);
    // Rules with properties are matched when a widget is polished, so the new value must be set
    // before this and shows only after it.
    widget.style()->unpolish(&widget);
    widget.style()->polish(&widget);
    QEvent event(QEvent::StyleChange); // padding and font lie in the widget
    QApplication::sendEvent(&widget, &event);
}

void DrawChevron(QPainter& painter, const QRectF& place, bool isDown, bool isEnabled)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(isEnabled ? Colours::Soft : Colours::Off, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    // Only the centre of the place counts; the arrow has a fixed size. In a choice box 200 by 22
    // the place is 183, 3, 16, 16, and the tip lies at 191, 12.75.
    painter.translate(place.center());
    // Turned after the move, so about the centre: the tip goes from (0, 1.75) to (1.75, 0) and
    // points right.
    if (!isDown)
        painter.rotate(-90);
    painter.drawPolyline(QPolygonF { { -3.5, -1.75 }, { 0, 1.75 }, { 3.5, -1.75 } });
    painter.restore();
}
