#pragma once

#include "Platform/Text/Bstr.h"

#include <QColor>
#include <QFont>
#include <QIcon>
#include <QPixmap>
#include <QString>

#include <cstdint>

class QTreeWidgetItem;

// The parts of a user interface's window around the page, as pages and the edit model see them. Pictures that cannot be
// read leave their place empty.

// The buttons below the page, with an optional caption at their left.
class IActionArea {
public:
    virtual ~IActionArea() = default;

    enum class EAlignment { Right = 0, Left = 1 };

    // False when there is a button with this id already.
    virtual bool AddButton(std::int32_t id, const QString& text, EAlignment alignment) = 0;
    // The others answer false when there is none with this id.
    virtual bool RemoveButton(std::int32_t id) = 0;
    virtual bool EnableButton(std::int32_t id, bool enable) = 0;
    virtual bool SetButtonText(std::int32_t id, const QString& text) = 0;
    // The one that the user is led to.
    virtual bool SetMainButton(std::int32_t id) = 0;
    virtual void EnableAllButtons(bool enable) = 0;
    virtual void RemoveAllButtons() = 0;
    virtual bool SetCaptionBitmap(const _bstr_t& path) = 0;
    virtual void SetCaptionText(const QString& text, const QFont& font, const QColor& colour) = 0;
};

// One entry of the navigation tree. The area owns it.
struct SNavigationEntry {
    std::int32_t viewId = 0;
    QTreeWidgetItem* item = nullptr;
    std::int32_t state = 0; // the highest of its page and of those below
    QString tag;
};

class INavigationArea {
public:
    virtual ~INavigationArea() = default;

    // Which states the icons of the entries show.
    enum class EMode { None = 0, FromDocuments = 1, OfPages = 2 };

    // At the end of the parent's children; without a parent on top.
    virtual SNavigationEntry& AddEntry(std::int32_t viewId, const QString& label, QTreeWidgetItem* parent) = 0;
    virtual void DeleteAllItems() = 0;
    virtual void DeleteChildItems(QTreeWidgetItem* item) = 0;
    virtual bool DeleteItem(QTreeWidgetItem* item) = 0; // false: it has children
    virtual SNavigationEntry* FindEntryByTag(const QString& tag) = 0; // null: none
    virtual QTreeWidgetItem* FindItemByViewId(std::int32_t viewId) const = 0; // null: none
    virtual SNavigationEntry* GetItemData(QTreeWidgetItem* item) = 0; // null: none
    virtual QTreeWidgetItem* GetRootItem() const = 0; // the first one on top, or null
    virtual QTreeWidgetItem* GetSelectedItem() const = 0;
    // Activates the page of the item as if the user had selected it.
    virtual void SelectItem(QTreeWidgetItem* item) = 0;
    virtual bool SelectView(std::int32_t viewId) = 0; // false: not in the tree
    virtual void FocusTree() = 0;
    virtual void ExpandAll() = 0;
    virtual void CollapseAll() = 0;

    virtual void SetMode(EMode mode) = 0;
    virtual void OnViewStateChanged(std::int32_t viewId) = 0;
    virtual void ReadViewStates(const _bstr_t& document) = 0;
    virtual std::uint32_t GetMaxState() const = 0;
};

// The white band on top: three lines about the device, its picture at the left and a logo at the right.
class IIdentificationArea {
public:
    virtual ~IIdentificationArea() = default;

    virtual void SetFirstLine(const QString& text) = 0;
    virtual void SetSecondLine(const QString& text) = 0;
    virtual void SetThirdLine(const QString& text) = 0;
    virtual void SetImage(const QPixmap& image) = 0;
    virtual void SetImageFile(const _bstr_t& path) = 0;
    // A click on the logo opens the address.
    virtual void SetLinkImage(const QPixmap& image, const QString& link) = 0;
    virtual void SetLinkImageFile(const _bstr_t& path, const QString& link) = 0;
};

// The line at the bottom.
class IStatusArea {
public:
    virtual ~IStatusArea() = default;

    enum class EConnection {
        Connected = 0,
        Disconnected = 1,
        GoingOnline = 2,
        GoingOffline = 3,
        Aborted = 4,
        Silent = 5
    };
    enum class EDataSet { Default = 0, ValidModified = 1, InvalidModified = 2, AllDataLoaded = 3 };
    enum class ELock { None = 0, DataSet = 1, DataSetLocked = 2, Device = 3, DeviceLocked = 4 };
    enum class EDevice { None = 0, Failure = 1, Check = 2, OutOfSpecification = 3, Maintenance = 4, Good = 5 };

    virtual void SetText(const QString& text) = 0;
    virtual void SetConnectionState(EConnection state) = 0;
    virtual void SetDataSetState(EDataSet state) = 0;
    virtual void SetLockState(ELock state) = 0;
    virtual void SetDeviceStatus(EDevice status) = 0;
    virtual void SetCommunicating(bool isCommunicating) = 0;
    virtual void SetModifiedInDevice(bool isModified) = 0;
    virtual void SetDirectMode(bool isDirect) = 0;
};

class IToolbarArea {
public:
    virtual ~IToolbarArea() = default;

    enum class EButton { Checked = 0, Unchecked = 1, Push = 2 };

    // The text is the button's tip.
    virtual void AddButtonIcon(std::int32_t command, const QIcon& icon, EButton type, const QString& text) = 0;
    virtual void AddButtonBitmapFile(std::int32_t command, const _bstr_t& path, EButton type, const QString& text) = 0;
    virtual bool DeleteButton(std::int32_t command) = 0;
    virtual bool EnableButton(std::int32_t command, bool enable) = 0;
    virtual void AddSeparator() = 0;
};
