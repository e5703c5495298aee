#pragma once

class CDeviceMethod;

// Takes all function blocks out of service, or puts them into automatic mode when the first one is out of service.
void ChangeMode(CDeviceMethod& method);
