#pragma once

#include "Platform/Threads/Apartment.h"

// The calling thread is an apartment for as long as this lives.
struct CApartment {
    CApartment() { CoInitialize(); }
    ~CApartment() { CoUninitialize(); }
    CApartment(const CApartment&) = delete;
    CApartment& operator=(const CApartment&) = delete;
};
