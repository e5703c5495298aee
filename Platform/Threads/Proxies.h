#pragma once

#include "Platform/Com/ComPtr.h"
#include "Platform/Com/Unknown.h"

// How interface pointers get from one thread to another. What arrives on another thread is a proxy: it has the
// interfaces that cross threads, and a call of it runs on the object's thread. An object has one proxy, so that
// comparing identities works wherever two pointers meet.
namespace Platform {

class Apartment;

// Takes a pointer as the calling thread has it: to an object of its apartment, or a proxy already. Null gives null.
HRESULT ExportInterface(IUnknown* object, REFIID iid, ComPtr<IUnknown>& exported);
// The interface as the calling thread is to have it: on the object's own thread the object's, elsewhere the proxy's.
HRESULT ImportInterface(IUnknown* exported, REFIID iid, void** object);

// On the apartment's thread: releases every object that other threads still hold.
void DisconnectProxies(Apartment& apartment);

}
