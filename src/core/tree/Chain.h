#pragma once

#include "core/tree/Processor.h"

namespace orva
{

class FactoryType;

/** A module that holds modules of one kind. Its handler changes and lists them, its factory type makes them. */
class Chain
{
public:
    class Handler;

    virtual ~Chain() = default;

    /** The module that owns the chain; none for synthesiser chains and groups. */
    virtual Processor* getParentProcessor() = 0;
    virtual const Processor* getParentProcessor() const = 0;

    virtual Handler* getHandler() = 0;
    virtual const Handler* getHandler() const = 0;

    /** Takes ownership; the previous factory type is deleted. */
    virtual void setFactoryType (std::unique_ptr<FactoryType>) = 0;

    /** Never null once the chain is constructed. */
    virtual FactoryType* getFactoryType() const = 0;
};

} // namespace orva
