#pragma once

#include <QIcon>

class QPainter;
class QRectF;

// The small pictures that all parts of a user interface share, drawn in 16 by 16 units and sharp at any size. Those
// that tell a state look the same in selected rows.
class CSharedIcons {
public:
    enum EIcon : int {
        Aborted = 1,
        Disconnected = 2,
        GoingOffline = 3,
        GoingOnline = 4,
        Connected = 5,
        DataSet = 6,
        DataSetLocked = 7,
        Device = 8,
        DeviceLocked = 9,
        Maintenance = 11,
        Failure = 12,
        FunctionCheck = 13,
        DirectMode = 15,
        Exchanging = 16,
        ShowTree = 20,
        HideTree = 27,
        NotAvailable = 29,
        Rejected = 30,
        Changed = 31,
        InStep = 34, // empty, so that only what differs is seen
        OutOfSpecification = 35,
        Good = 36,
        ChangedInDevice = 37,
        Help = 201,
        Print = 202,
        SoundOn = 213,
        SoundOff = 230,
        Back = 233,
        Dashboard = 242,
        Current = 250 // beside what applies now
    };

    // Null for a number that has no picture. Selected and "on", it is for a dark ground.
    static QIcon GetIcon(int id);
    static void Paint(QPainter& painter, const QRectF& place, int id, bool isOnDark = false);
};
