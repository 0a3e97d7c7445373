#pragma once

#include "base/debug/ObjectDebugInformation.h"

namespace orva
{

/** Help for something that exists only while a script function runs, such as the parameter of a paint routine.

    Derive from it, override what completion should offer, and hand it to a Holder for the list of rows. */
class ManualDebugObject : public DebugableObjectBase
{
public:
    /** The row that shows such an object and owns it. */
    class Holder : public ObjectDebugInformation
    {
    public:
        explicit Holder (std::unique_ptr<DebugableObjectBase> objectToOwn)
            : ObjectDebugInformation (objectToOwn.get()), ownedObject (std::move (objectToOwn))
        {
        }

        DebugableObjectBase* getObject() override               { return ownedObject.get(); }
        const DebugableObjectBase* getObject() const override   { return ownedObject.get(); }

    private:
        const std::unique_ptr<DebugableObjectBase> ownedObject;
    };
};

} // namespace orva
