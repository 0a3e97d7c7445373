#pragma once

#include <functional>
#include <vector>
#include "base/data/Table.h"
#include "base/threads/WeakReference.h"
#include "core/tree/Processor.h"

namespace orva
{

/** A module with lookup tables. It tells the tables' editors where it reads, and how to write their values as text. */
class LookupTableProcessor
{
public:
    using Converter = std::function<juce::String (float)>;

    /** The tables are saved with the module, each under its key. */
    explicit LookupTableProcessor (MainController*, std::initializer_list<const char*> keys = {});
    virtual ~LookupTableProcessor() = default;

    virtual Table* getTable (int index) const = 0;
    virtual int getNumTables() const    { return 1; }

    /** The module itself sets its own converter. One other module may override it; when several try, the own one holds.
        Call it again after the tables have been made. */
    void addValueTextConverter (Converter, Processor* source);

    /** Takes back what another module set. */
    void removeValueTextConverter (const Processor* source);

    void saveTables (juce::ValueTree&) const;
    void restoreTables (const juce::ValueTree&);

    //==============================================================================
    /** Announces the position, from 0 to 1, at which a table was just read, unless the module is silenced. The audio thread never asks for a
        synchronous message. */
    void sendTableIndexChangeMessage (bool synchronous, const Table*, float position);

    struct ReadPosition
    {
        int tableIndex = -1;
        float position = 0.0f;
    };

    ReadPosition getLastReadPosition() const noexcept            { return lastReadPosition; }

    /** Its listeners hear of a new read position. */
    SafeChangeBroadcaster& getTableChangeBroadcaster() noexcept    { return tableChangeBroadcaster; }

protected:
    /** One that is switched off is only saved if somebody has drawn it. */
    virtual bool isTableInUse() const    { return true; }

private:
    struct SourceConverter
    {
        Converter converter;
        WeakReference<Processor> source;
    };

    void applyValueTextConverter();

    const std::vector<juce::Identifier> savedKeys;
    Converter ownConverter;
    std::vector<SourceConverter> sourceConverters;
    SafeChangeBroadcaster tableChangeBroadcaster;
    std::atomic<ReadPosition> lastReadPosition { ReadPosition() };
    static_assert (std::atomic<ReadPosition>::is_always_lock_free);

    ORVA_WEAK_REFERENCEABLE
};

} // namespace orva
