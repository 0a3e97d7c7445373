#include "scripting/engine/nodes/BlockStatement.h"
#include "scripting/engine/nodes/References.h"
#include "scripting/engine/run/ObjectKind.h"

namespace orva::script
{

juce::ReadWriteLock& LockStatement::findLock() const
{
    if (auto* reference = dynamic_cast<const RegisterName*> (target.get()))
        return reference->getRegister().lock;

    if (auto* reference = dynamic_cast<const ConstReference*> (target.get()))
        if (auto* object = ObjectKind (reference->getConstant().get()).getApiClass())
            return object->getScriptLock();

    location.throwError ("Can't lock this object");
}

StatementResult BlockStatement::performLocked (Scope& scope, juce::var* returnedValue)
{
    /** Releases the locks in the order in which they were taken, however the block ends. */
    struct TakenLocks
    {
        ~TakenLocks()
        {
            for (auto& [lock, isRead] : taken)
                isRead ? lock->exitRead() : lock->exitWrite();
        }

        std::vector<std::pair<juce::ReadWriteLock*, bool>> taken;
    };

    TakenLocks locksOfBlock;
    locksOfBlock.taken.reserve (locks.size());

    for (auto& statement : locks)
    {
        auto& lock = statement->findLock();

        // Two threads that each want what the other one holds would wait for ever
        while (! (statement->isReadLock ? lock.tryEnterRead() : lock.tryEnterWrite()))
        {
            juce::Thread::yield();
            scope.run.checkTime (statement->location);
        }

        locksOfBlock.taken.push_back ({ &lock, statement->isReadLock });
    }

    return performStatements (scope, returnedValue);
}

} // namespace orva::script
