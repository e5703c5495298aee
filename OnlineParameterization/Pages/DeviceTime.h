#pragma once

struct SPageContext;

// Gives the device the time of this machine, by which it dates its events. Whoever the user is: the log is for all.
// False when there is no device to take it.
bool SetDeviceTime(const SPageContext& context);
