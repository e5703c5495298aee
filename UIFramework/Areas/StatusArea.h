#pragma once

#include "Platform/Xml/Dom.h"
#include "UIFramework/Control/AreaInterfaces.h"
#include "UIFramework/Control/UserInterface.h"

#include <QWidget>

#include <array>
#include <optional>

class CLabel;
class CSharedIcon;

class CStatusArea final : public QWidget, public IStatusArea, public IInternalUpdateUI {
public:
    CStatusArea(QWidget* parent, IUIController& controller);
    ~CStatusArea() override;

    void SetText(const QString& text) override;
    void SetConnectionState(EConnection state) override;
    void SetDataSetState(EDataSet state) override;
    void SetLockState(ELock state) override;
    void SetDeviceStatus(EDevice status) override;
    void SetCommunicating(bool isCommunicating) override;
    void SetModifiedInDevice(bool isModified) override;
    void SetDirectMode(bool isDirect) override;

    // What a DTMInfo element says of the connection and of the data set; what it lacks stays as it is.
    void ShowStates(const IXMLDOMNodePtr& information);
    void UpdateUI(std::int32_t kind, const _bstr_t& data) override;

private:
    enum EPane { Connection, Communication, Lock, DataSet, Modified, DirectMode, Device, PaneCount };
    struct SPane {
        CSharedIcon* icon = nullptr;
        CLabel* text = nullptr; // null: the text is the tip of the icon
        std::optional<std::uint32_t> textId = {};
    };

    SPane AddPane(int width, bool hasText);
    void Show(EPane pane, int icon, std::optional<std::uint32_t> textId = {});
    void ShowText(const SPane& pane) const;
    void StopFading();

    IUIController& m_controller;
    std::array<SPane, PaneCount> m_panes;
    CLabel* m_text = nullptr;
    CClock::TimerId m_fading = 0; // the sign of the communication that has just ended
};
