#pragma once

#include "Frame/HostedDtm.h"
#include "Frame/Positioner/SimulatedPositioner.h"
#include "Frame/Window/FunctionList.h"
#include "Platform/Fdt/Controls.h"

#include <QTimer>

#include <memory>
#include <vector>

class IDesk;
class QWidget;

// How the simulated device takes what it is asked for.
enum class EBehaviour { Normal, OtherDevice, Silent, Busy };

// A positioner in the project: its DTM, the simulated device on its bus, and the DTM's open user interfaces. What takes
// time goes on in steps, so that the window lives meanwhile.
class CProjectDevice {
public:
    enum class EAim { Closed, Offline, Connected };

    // The desk must outlive this; a null data set makes a new device.
    CProjectDevice(IDesk& desk, const _bstr_t& systemTag, const _bstr_t& progId, ComPtr<IStream> dataSet);
    ~CProjectDevice();
    CProjectDevice(const CProjectDevice&) = delete;
    CProjectDevice& operator=(const CProjectDevice&) = delete;

    const _bstr_t& GetSystemTag() const { return m_systemTag; }
    const _bstr_t& GetProgId() const { return m_progId; }
    QString GetName() const;
    QString GetStateText() const;

    // Where the device is to get to, step by step. An aim that the DTM refuses is given up, and the user told.
    // Changes that can't be stored keep a device from closing, unless the user has given them up.
    void SetAim(EAim aim, bool mayLoseChanges = false)
    {
        m_aim = aim;
        m_mayLoseChanges = mayLoseChanges;
    }
    // A DTM knows its user from its start on: it begins anew, with the same data set.
    void SetUserLevel(const _bstr_t& userLevel);
    const _bstr_t& GetUserLevel() const { return m_wantedUserLevel; }
    void SetLanguage(LONG language) { m_wantedLanguage = language; }
    LONG GetLanguage() const { return m_wantedLanguage; }
    // Closes whatever runs, and asks nobody.
    void Leave();
    // One step towards the aim; false when nothing is left to do.
    bool Advance();

    bool IsClosed() const { return m_dtm == nullptr; }
    bool IsConnected() const { return m_isConnected; } // with the bus
    // As those of the DTM; a closed one has nothing to save.
    bool HasChanges() const;
    ComPtr<IStream> Save() const { return m_dtm != nullptr ? m_dtm->Save() : nullptr; }
    bool Store(const std::function<void(const ComPtr<IStream>& dataSet)>& store) const
    {
        const bool isStored = m_dtm != nullptr && m_dtm->Store(store);
        m_hasLatentChanges = m_hasLatentChanges && !isStored;
        return isStored;
    }

    std::vector<SDtmFunction> GetFunctions() const;
    void Run(const SDtmFunction& function);
    // Opens the standard user interface as soon as the device is connected.
    void OpenWhenConnected() { m_functionsToOpen = { {} }; }
    bool OwnsPage(const QWidget& page) const;
    void ClosePage(const QWidget& page);
    // All of them; false when one has to stay.
    bool CloseControls();

    // The whole data set.
    void ReadFromDevice() { Transfer(&IDtmOnlineParameter::UploadRequest); }
    void WriteToDevice() { Transfer(&IDtmOnlineParameter::DownloadRequest); }
    void CancelTransfer();
    bool IsTransferring() const { return !m_transferId.empty(); }
    bool IsWritingToDevice() const { return IsTransferring() && m_isTransferToDevice; }

    EBehaviour GetBehaviour() const { return m_behaviour; }
    void SetBehaviour(EBehaviour behaviour);
    // Works on the simulated positioner.
    void Simulate(const std::function<void(CPositioner& positioner)>& work) const
    {
        m_positioner.Run([&](CPositionerChannel& channel) { work(channel.device); });
    }

private:
    struct SOpenControl {
        _bstr_t invokeId;
        _bstr_t functionId;
        ComPtr<IDtmActiveXControl> control;
        QWidget* page = nullptr; // the control's
    };
    using TransferRequest = HRESULT (IDtmOnlineParameter::*)(BSTR, BSTR, VARIANT_BOOL*);

    void OnCall(const std::string& call);
    void OnProgress(const std::string& call);
    // Looks whether the device answers, and says so when that has changed.
    void FollowBus();
    bool Open();
    void Connect();
    void Disconnect();
    void Release();
    bool ApplyLanguage();
    void GiveUp();

    _bstr_t MakeInvokeId();
    // False when the user interface of a function isn't installed.
    bool FindControl(const _bstr_t& functionCall, CLSID& classId) const;
    bool OpenControl(const _bstr_t& functionCall, const _bstr_t& functionId, const QString& label);
    bool OpenRequested(const _bstr_t& functionCall);
    bool CloseControl(const _bstr_t& invokeId);
    void OpenWaitingFunctions();
    void Transfer(TransferRequest request);

    IDesk& m_desk;
    const _bstr_t m_systemTag;
    const _bstr_t m_progId;
    ComPtr<IStream> m_dataSet; // to begin with
    _bstr_t m_wantedUserLevel = u"planningEngineer";
    _bstr_t m_userLevel = m_wantedUserLevel;
    LONG m_wantedLanguage = 1033;
    LONG m_language = 1033;

    const ComPtr<CFrameContainer> m_frame = MakeObject<CFrameContainer>();
    CSimulatedPositioner m_positioner;
    CPositioner m_otherPositioner { CDeviceMemory("Other") };
    EBehaviour m_behaviour = EBehaviour::Normal;
    QTimer m_busWatch; // a DTM says only once that its device does not answer, and never that it does again
    bool m_isSilent = false;
    std::unique_ptr<CHostedDtm> m_dtm;
    std::vector<SOpenControl> m_controls;
    std::vector<_bstr_t> m_functionsToOpen; // an empty one is the standard one for a connected device
    int m_invokeCount = 0;
    _bstr_t m_transferId;
    bool m_isTransferToDevice = false;

    EAim m_aim = EAim::Connected;
    bool m_mayLoseChanges = false;
    mutable bool m_hasLatentChanges = false; // in the data set to begin with, of which the next DTM does not know
    bool m_mustReopen = false;
    bool m_isLeaving = false;
    bool m_isClosingControl = false;
    bool m_isConnected = false;
    bool m_isOnline = false;
    // What the DTM was asked for, and what it has said to it.
    bool m_isDisconnecting = false;
    bool m_hasLetGo = false;
    bool m_isReleasing = false;
    bool m_isReadyToGo = false;
};
