#pragma once

#include "core/pools/ExpansionHandler.h"
#include "core/pools/PoolCollection.h"
#include "ui/lookandfeel/TableHeaderLookAndFeel.h"
#include "ui/pools/PoolEntryInfo.h"
#include "ui/pools/PoolPreviews.h"
#include "ui/tiles/FloatingTileContent.h"
#include "ui/widgets/OrvaShapeButton.h"

namespace orva
{

/** Lists what a pool has loaded: the current expansion's pool, else the instrument's own. Rows can be dragged, and a double click writes
    the row's reference into the code editor that was used last. "Preview" shows the chosen row's picture; sounds play as long as it is open. */
class PoolTable : public FloatingTileContent,
                  public juce::Component,
                  public juce::DragAndDropContainer,
                  private juce::TableListBoxModel,
                  private PoolBase::Listener,
                  private ExpansionHandler::Listener
{
public:
    ~PoolTable() override;

    void paint (juce::Graphics&) override;
    void resized() override;

    int getNumRows() override                                       { return pool->getNumLoadedFiles(); }
    juce::var getDragSourceDescription (const juce::SparseSet<int>& rows) override;
    void cellDoubleClicked (int row, int column, const juce::MouseEvent&) override;

    /** "Size: 2 (1.50 MB)" */
    juce::String getTotalText() const;

protected:
    PoolTable (FloatingTile* parent, FileHandlerBase::SubDirectories kind);

    virtual juce::int64 getDataSize() const = 0;
    virtual std::unique_ptr<PoolEntryInfo> createInfo (const PoolHelpers::Reference&) = 0;
    virtual juce::Image createPreview (const PoolHelpers::Reference&, float width) = 0;
    virtual void reload (const PoolHelpers::Reference&) = 0;
    virtual void loadEverything() = 0;

    /** Plays an entry that can be heard. */
    virtual void play (const PoolHelpers::Reference&) = 0;
    void playAudio (const juce::AudioBuffer<float>&, double sampleRate);

    PoolBase& getPool() const noexcept                              { return *pool; }

private:
    /** Drags show a picture of what is dragged. */
    struct Table : public juce::TableListBox
    {
        explicit Table (PoolTable& p) : panel (p) {}
        juce::ScaledImage createSnapshotOfRows (const juce::SparseSet<int>& rows, int& x, int& y) override;

        PoolTable& panel;
    };

    struct Icons : public PathFactory
    {
        juce::String getId() const override                         { return "Pool Table Icons"; }
        juce::Path createPath (const juce::String& name) const override;
    };

    void attachToCurrentPool();
    void refresh();

    void poolEntryAdded() override                                  { refresh(); }
    void poolEntryRemoved() override                                { refresh(); }
    void poolEntryChanged (PoolHelpers::Reference) override         { refresh(); }
    void expansionPackLoaded (Expansion*) override                  { attachToCurrentPool(); }

    void paintRowBackground (juce::Graphics&, int row, int width, int height, bool isSelected) override;
    void paintCell (juce::Graphics&, int row, int column, int width, int height, bool isSelected) override;
    void cellClicked (int row, int column, const juce::MouseEvent&) override;
    void showPreview();
    void stopPlaying();
    void show (std::unique_ptr<PoolEntryInfo>, int row);

    const FileHandlerBase::SubDirectories kind;
    PoolBase* pool = nullptr;       ///< pools live as long as the instance
    PopupLookAndFeel popupLook;
    TableHeaderLookAndFeel headerLook;
    Table table { *this };
    OrvaShapeButton previewButton { "Preview", nullptr, Icons() };
};

/** The table of one kind: sample maps, audio files, MIDI files or images. */
template <typename DataType>
class ExternalFileTableBase : public PoolTable
{
public:
    explicit ExternalFileTableBase (FloatingTile* parent) : PoolTable (parent, poolKindOf<DataType>) {}

    juce::Identifier getIdentifierForBaseClass() const override;

private:
    auto& getTypedPool() const                                      { return static_cast<SharedPoolBase<DataType>&> (getPool()); }

    juce::int64 getDataSize() const override
    {
        juce::int64 size = 0;

        for (int i = 0; i < getPool().getNumLoadedFiles(); ++i)
            if (const auto entry = getTypedPool().findEntry (getPool().getReference (i)).getEntry())
                size += PoolHelpers::dataSizeOf (*entry->getData());

        return size;
    }

    std::unique_ptr<PoolEntryInfo> createInfo (const PoolHelpers::Reference& reference) override
    {
        const std::weak_ptr<PoolEntry<DataType>> entry = getTypedPool().findEntry (reference).getEntry();

        if (entry.expired())
            return std::make_unique<PoolEntryInfo> (reference, juce::var(), nullptr);

        return std::make_unique<PoolEntryInfo> (reference, getPool().getAdditionalData (reference), [entry] (float width)
        {
            const auto present = entry.lock();
            return present != nullptr ? PoolHelpers::makePreviewImage (present->getData(), width) : juce::Image();
        });
    }

    juce::Image createPreview (const PoolHelpers::Reference& reference, float width) override
    {
        const auto entry = getTypedPool().findEntry (reference).getEntry();
        return PoolHelpers::makePreviewImage (entry != nullptr ? entry->getData() : nullptr, width);
    }

    void reload (const PoolHelpers::Reference& reference) override  { getTypedPool().loadFromReference (reference, PoolHelpers::LoadPolicy::ReloadWeak); }
    void loadEverything() override                                  { getTypedPool().reloadFolderContents(); }

    void play (const PoolHelpers::Reference& reference) override
    {
        if constexpr (std::is_same_v<DataType, juce::AudioBuffer<float>>)
            if (const auto entry = getTypedPool().findEntry (reference).getEntry())
                playAudio (*entry->getData(), getPool().getAdditionalData (reference)["SampleRate"]);
    }
};

template <> inline juce::Identifier ExternalFileTableBase<juce::ValueTree>::getIdentifierForBaseClass() const             { return "SampleMapPool"; }
template <> inline juce::Identifier ExternalFileTableBase<juce::AudioBuffer<float>>::getIdentifierForBaseClass() const    { return "AudioFilePool"; }
template <> inline juce::Identifier ExternalFileTableBase<MidiFileReference>::getIdentifierForBaseClass() const           { return "MidiFilePool"; }
template <> inline juce::Identifier ExternalFileTableBase<juce::Image>::getIdentifierForBaseClass() const                 { return "ImagePool"; }

} // namespace orva
