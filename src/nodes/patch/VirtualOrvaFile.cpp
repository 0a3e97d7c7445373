#include "nodes/patch/VirtualOrvaFile.h"
#include "base/checked/CheckedInput.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/pools/Expansion.h"
#include "core/pools/ExpansionHandler.h"
#include "core/pools/FrontendHandler.h"
#include "core/pools/PoolCollection.h"
#include "core/pools/PoolDataProvider.h"

namespace scriptnode
{

using soul::patch::createWithReference;

class StringImpl final : public soul::patch::RefCountHelper<soul::patch::String>
{
public:
    explicit StringImpl (const juce::String& t) : text (t.toStdString()) {}

    const char* getCharPointer() const override     { return text.c_str(); }

private:
    const std::string text;
};

static std::unique_ptr<juce::InputStream> openEmbedded (MainController& controller, const PoolHelpers::Reference& reference)
{
    auto& expansions = controller.getExpansionHandler();
    auto* expansion = expansions.getExpansionForWildcardReference (reference.getReferenceText());

    if (expansion == nullptr)
        expansion = expansions.getCurrentExpansion();

    const auto& owner = expansion != nullptr ? static_cast<FileHandlerBase&> (*expansion) : controller.getSampleManager().getFileHandler();
    const auto* pool = owner.getPoolCollection().getPool (reference.getKind());
    return pool != nullptr ? pool->getDataProvider().createInputStream (reference.getReferenceText()) : nullptr;
}

VirtualOrvaFile::VirtualOrvaFile (MainController& c, const PoolHelpers::Reference& r) : controller (c), reference (r)
{
    if (reference.isEmbedded())
        stream = openEmbedded (controller, reference);
    else
        stream = orva::checked::openFile (reference.getFile());
}

juce::String VirtualOrvaFile::getFileName() const
{
    return reference.isEmbedded() ? reference.getReferenceText().fromFirstOccurrenceOf ("}", false, false) : reference.getFile().getFileName();
}

soul::patch::String* VirtualOrvaFile::getName()            { return createWithReference<StringImpl> (getFileName()); }
soul::patch::String* VirtualOrvaFile::getAbsolutePath()    { return createWithReference<StringImpl> (reference.isEmbedded() ? juce::String() : reference.getFile().getFullPathName()); }

soul::patch::VirtualFile* VirtualOrvaFile::getParent()
{
    if (reference.isEmbedded() || stream == nullptr)
        return nullptr;

    return createWithReference<VirtualFolder> (controller, reference.getFile().getParentDirectory(), reference.getKind());
}

int64_t VirtualOrvaFile::getSize()      { return stream != nullptr ? stream->getTotalLength() : -1; }

int64_t VirtualOrvaFile::read (uint64_t start, void* destination, uint64_t numBytes)
{
    if (stream == nullptr || start > static_cast<uint64_t> (getSize()))
        return 0;

    const auto numLeft = static_cast<uint64_t> (getSize()) - start;
    const auto numToRead = static_cast<int> (juce::jmin<uint64_t> (numBytes, numLeft, std::numeric_limits<int>::max()));
    return stream->setPosition (static_cast<juce::int64> (start)) ? stream->read (destination, numToRead) : -1;
}

//==============================================================================
soul::patch::String* VirtualFolder::getAbsolutePath()      { return createWithReference<StringImpl> (folder.getFullPathName()); }
soul::patch::VirtualFile* VirtualFolder::getParent()       { return createWithReference<VirtualFolder> (controller, folder.getParentDirectory(), kind); }

soul::patch::VirtualFile* VirtualFolder::getChildFile (const char* subPath)
{
    const auto child = folder.getChildFile (juce::String::fromUTF8 (subPath));

    if (child.isDirectory())
        return createWithReference<VirtualFolder> (controller, child, kind);

    return createWithReference<VirtualOrvaFile> (controller, PoolHelpers::Reference (&controller, child.getFullPathName(), kind));
}

} // namespace scriptnode
