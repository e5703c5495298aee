#pragma once

#include "OnlineParameterization/Pages/DeviceView.h"

#include <QPointer>

class QFileDialog;

// Where the frame allows it, has the user choose a file for the results of a page, and tells what became of it:
//
//     CResultFiles m_files { *this, { "rat", "Save ramp test results as", "Open ramp test results" } };
//     m_files.onMessage = [this](const QString& text) { status.setText(text); };
//     m_files.Save([this](const QString& path) { return m_plot.Save(path); });
class CResultFiles final : public CPagePart {
public:
    struct SType {
        const char* extension;
        const char* saveTitle;
        const char* openTitle;
        const char* name = "Text Files"; // in the list of what is shown
        bool isBrief = false; // what the page is told: it has little room
    };
    using Function = std::function<bool(const QString& path)>;

    CResultFiles(CDeviceView& page, const SType& type)
        : CPagePart(page)
        , m_type(type)
    {
    }
    ~CResultFiles() { SetUnsaved(false); }

    // "Saved", "opened", or why not. Nothing is told when the user thinks better of it.
    std::function<void(const QString& text)> onMessage;

    // Calls the function later, or never. It answers whether all went well, and leaves what was there when it did not.
    void Save(Function function);
    void Open(Function function);
    // The page tells when it has got results of its own, and when they are gone; a file changes it as well.
    void SetUnsaved(bool isUnsaved);
    // False, and told, when the frame forbids what Save and Open do.
    bool IsAllowed() const;

    // Safe from a full disk: the file that was there stays until the new one is whole.
    static bool Write(const QString& path, const QByteArray& content);
    // None for a file that cannot be read or is longer.
    static std::optional<QByteArray> Read(const QString& path, qint64 longest = 1 << 20);

    void OnLeave() override;
    bool IsNeeded() const override { return true; } // the page may hold what is in no file yet

    // Tests answer in place of the dialog; an empty path is a cancel.
    static inline std::function<QString(const QString& title)> choose;

private:
    void Ask(const char* title, bool isSaving, const Function& function);
    void Finish(const QString& path, bool isSaving, const Function& function);
    void Tell(const char* text, const QString& path) const;

    const SType m_type;
    QPointer<QFileDialog> m_dialog;
};
