/*
 * Checks which text wins when both the DTM and the provider may have one, and that CDtmServices
 * works with a DTM that offers other interfaces. Without a DTM, an id gives the built-in text or,
 * failing that, its key behind "##". Once a DTM is set its answer comes first, unless it is marked
 * with "##" as missing.
 */
#include "UIFramework/Window/TextProvider.h"
#include "Tests/UIFramework/Window/FakeDtm.h"

#include <gtest/gtest.h>

namespace {

TEST(TextProvider, PrefersTheDtmsTexts)
{
    CTextProvider texts;
    EXPECT_EQ(QStringLiteral("Numeric value must be within {min} and {max}"), texts.GetTextById(20));
    EXPECT_EQ(QStringLiteral("##UI_TEXT_2"), texts.GetTextById(2));
    EXPECT_EQ(QStringLiteral("##NAME"), texts.GetText(QStringLiteral("NAME")));
    // Where GetText marks the missing text as "##NAME", this returns the bare key.
    EXPECT_EQ(QStringLiteral("NAME"), texts.GetTextOrKey(QStringLiteral("NAME")));

    const auto dtm = MakeObject<CFakeDtm>();
    // Gives three kinds of answer: a real text for NAME, an empty one for UI_TEXT_31, and for
    // other keys the key behind "##".
    dtm->getText = [](const _bstr_t& key) {
        return key == u"NAME" ? _bstr_t(u"Stellungsregler") : key == u"UI_TEXT_31" ? _bstr_t() : u"##" + key;
    };
    texts.SetDtm(CDtmServices(ComPtr<IUnknown>(dtm)));
    EXPECT_EQ(QStringLiteral("Stellungsregler"), texts.GetTextOrKey(QStringLiteral("NAME")));
    EXPECT_EQ(QString(), texts.GetTextById(31)) << "an empty text is a text";
    // The DTM answers "##UI_TEXT_32", which counts as no text, so the built-in one is used.
    EXPECT_EQ(QStringLiteral("Expand"), texts.GetTextById(32));
}

// Another DTM may have these in place of IDTMBaseServices.
struct CForeignDtm final : ComObject<IControlRegistration, IExtendedDTMServices> {
    HRESULT Register(BSTR, BSTR, IUnknown*, VARIANT_BOOL lockDataSet, VARIANT_BOOL* result) override
    {
        *result = lockDataSet;
        return S_OK;
    }
    HRESULT Unregister(BSTR, VARIANT_BOOL unlockDataSet, VARIANT_BOOL*) override
    {
        // The only trace that the test has of the call and of the unlocking it asked for.
        isUnlocked = unlockDataSet == VARIANT_TRUE;
        return S_OK;
    }
    HRESULT Other1() override { return E_NOTIMPL; }
    HRESULT Other2() override { return E_NOTIMPL; }
    HRESULT Other3() override { return E_NOTIMPL; }
    HRESULT GetText(BSTR, BSTR* text) override
    {
        *text = _bstr_t(u"text").Copy();
        return S_OK;
    }
    HRESULT Other5() override { return E_NOTIMPL; }
    HRESULT Other6() override { return E_NOTIMPL; }
    HRESULT Other7() override { return E_NOTIMPL; }
    HRESULT GetDTMInfo(BSTR* document) override
    {
        *document = _bstr_t(u"<DTMInfo/>").Copy();
        return S_OK;
    }

    bool isUnlocked = false;
};

TEST(DtmServices, FindsThemInOtherInterfacesToo)
{
    const auto dtm = MakeObject<CForeignDtm>();
    // Passed as a bare IUnknown, so the services must query for the interfaces themselves.
    const CDtmServices services { ComPtr<IUnknown>(dtm) };
    EXPECT_TRUE(services.CanRegister());
    EXPECT_TRUE(services.Register(u"Test.UICtrl", u"ID", nullptr));
    EXPECT_EQ(u"text", *services.GetText(u"KEY"));
    EXPECT_EQ(u"<DTMInfo/>", services.GetInformation());
    services.Unregister(u"ID", true);
    EXPECT_TRUE(dtm->isUnlocked);
}

}
