#pragma once

#include "Platform/Text/Bstr.h"

#include <string>

class CProjectDevice;
class QString;
class QWidget;

// What a device of the project needs of the window that shows it. On the frame's thread.
class IDesk {
public:
    // Something that was done or said, for the log.
    virtual void Tell(const CProjectDevice& device, const QString& words, bool isTrouble = false) = 0;
    // Something that the user must read; returns at once.
    virtual void ShowNotice(const CProjectDevice& device, const QString& words) = 0;
    // How far the DTM is with something; an empty title when it has ended.
    virtual void ShowProgress(const CProjectDevice& device, const QString& title, int percent) = 0;
    // A message of the DTM to the user, as its document. Returns with the document of the answer.
    virtual _bstr_t Ask(const CProjectDevice& device, const _bstr_t& message) = 0;
    // A user interface of the DTM. It stays its own owner.
    virtual void AddPage(const CProjectDevice& device, QWidget& page, const QString& title) = 0;
    virtual void RemovePage(QWidget& page) = 0;
    // A document that the DTM has written for the printer.
    virtual void ShowPrintout(const CProjectDevice& device, const _bstr_t& document) = 0;
    // Puts the device's data set into the project. False when that fails.
    virtual bool Store(const CProjectDevice& device) = 0;

protected:
    ~IDesk() = default;
};
