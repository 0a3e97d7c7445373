#pragma once

#include <memory>
#include "base/text/SimilarNames.h"

namespace orva
{

/** Complains about mistakes of a script, such as a name that nothing has. The script goes on with a fallback, and the plug-in says nothing:
    it isn't its user who could mend it. Programs in which instruments are made listen. Then the call that led there tells its
    complaints with its place, and "Console.print" prints.

    Whoever looks something up by its name complains when there is none, in whatever room that is: so all functions of scripts that
    take such a name tell a misspelt one.

        ScriptComplaint::add ([&] { return "There is no font " + name.quoted() + suggestName (name, fonts); }); */
class ScriptComplaint
{
public:
    /** For the whole program, before its first script runs. */
    static void listen() noexcept           { isHeard = true; }
    static bool isListening()               { return isHeard.load (std::memory_order_relaxed) && ! ofThisThread<Notes>().isAsking; }

    /** While somebody only asks whether there is such a thing, it is no mistake that there is none. */
    class Question
    {
    public:
        Question() : isFirst (isListening())
        {
            if (isFirst)
                ofThisThread<Notes>().isAsking = true;
        }

        ~Question()
        {
            if (isFirst)
                ofThisThread<Notes>().isAsking = false;
        }

    private:
        const bool isFirst;
    };

    /** Of the calling thread. The text isn't even composed in the plug-in, because scripts run on the audio thread. */
    template <typename MakeText>
    static void add (const MakeText& makeText)
    {
        if (isListening() && getNumber() < largestNumber)
            ofThisThread<Notes>().texts.addIfNotAlreadyThere (makeText());
    }

    /** Somebody was told of a name that nothing has: no complaint about an undefined value in the same call follows. */
    static void nameIsTold()
    {
        if (isHeard)
            ofThisThread<Notes>().wasNameTold = true;
    }

    /** The complaints of the call that ends now. */
    static juce::StringArray takeAll()
    {
        if (! isHeard)
            return {};

        auto& notes = ofThisThread<Notes>();
        auto taken = std::exchange (notes.texts, {});

        if (std::exchange (notes.wasNameTold, false))
            taken.strings.removeIf ([] (const auto& text) { return text.contains ("undefined"); });

        return taken;
    }

    static int getNumber()                  { return isListening() ? ofThisThread<Notes>().texts.size() : 0; }

    /** The complaints of a thread. The plug-in must never ask for it: a host can't unload a plug-in as long as one of its
        threads has such an object. It is no plain variable, because all those of a plug-in have to fit into the little that the loader has
        left for them: a host would load few instruments. */
    template <typename Type>
    static Type& ofThisThread()
    {
        thread_local std::unique_ptr<Type> object;

        if (object == nullptr)
            object = std::make_unique<Type>();

        return *object;
    }

private:
    static constexpr int largestNumber = 100;       // nobody takes those of C++ code that no script has called

    struct Notes
    {
        juce::StringArray texts;
        bool isAsking = false, wasNameTold = false;
    };

    static inline std::atomic<bool> isHeard { false };
};

} // namespace orva
