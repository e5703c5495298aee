#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/GIT.h"
#include "DTM/Foundation/Xml/NamespaceManager.h"
#include "DTM/Foundation/Xml/XMLLoader.h"

namespace {

struct Singletons {
    CXMLLoaderImpl xmlLoader;
    CLanguageSupportImpl languageSupport;
    CNullNamespaceManager nullNamespaceManager;
    CFdtCommonNamespaceManager fdtNamespaceManager;
    CDefaultLogger logger;
    CGIT interfaceTable;
};

// Never destroyed: threads and other static objects may still log, or ask for a text, while the server is unloaded.
union Undestroyed {
    Undestroyed()
        : value()
    {
    }
    ~Undestroyed() { }

    Singletons value;
};

Singletons& Get()
{
    static Undestroyed singletons;
    return singletons.value;
}

// Made at load, before any call reaches the server. At unload it gives back what the objects hold.
struct Lifetime {
    Lifetime() { Get(); }
    ~Lifetime()
    {
        Get().interfaceTable.ReleaseTable();
        Get().logger.Close();
        Get().languageSupport.Clear();
        Get().xmlLoader.ResetSchemaCache();
    }
} lifetime;

}

CXMLLoader& GetXMLLoader() { return Get().xmlLoader; }
CLanguageSupport& GetLanguageSupport() { return Get().languageSupport; }
const INamespaceManager& GetNullNamespaceManager() { return Get().nullNamespaceManager; }
const INamespaceManager& GetFdtNamespaceManager() { return Get().fdtNamespaceManager; }
CLogger& GetLogger() { return Get().logger; }
CGIT& CGIT::GetInstance() { return Get().interfaceTable; }
