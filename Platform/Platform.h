#pragma once

// The whole platform layer, for the precompiled header. Sources still include what they use.
#include "Platform/Com/Channels.h"
#include "Platform/Com/ClassObjects.h"
#include "Platform/Com/ComError.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Com/ComPtr.h"
#include "Platform/Com/Registry.h"
#include "Platform/Com/Stream.h"
#include "Platform/Com/Unknown.h"
#include "Platform/Fdt/Channel.h"
#include "Platform/Fdt/Communication.h"
#include "Platform/Fdt/Controls.h"
#include "Platform/Fdt/Dtm.h"
#include "Platform/Fdt/Frame.h"
#include "Platform/Files/Files.h"
#include "Platform/Text/Bstr.h"
#include "Platform/Text/Format.h"
#include "Platform/Text/Numbers.h"
#include "Platform/Text/Types.h"
#include "Platform/Text/Variant.h"
#include "Platform/Threads/Apartment.h"
#include "Platform/Threads/InterfaceTable.h"
#include "Platform/Threads/Waitable.h"
#include "Platform/Xml/Dom.h"

#include <algorithm>
#include <map>
#include <memory>
#include <string>
#include <vector>
