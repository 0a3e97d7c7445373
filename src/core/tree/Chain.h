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

    virtual ~Chain();

    /** The module that owns the chain; none for synthesiser chains and groups. */
    virtual Processor* getParentProcessor() = 0;
    virtual const Processor* getParentProcessor() const = 0;

    Handler* getHandler() const noexcept            { return handler.get(); }

    /** The previous factory type is deleted. */
    void setFactoryType (std::unique_ptr<FactoryType>);
    FactoryType* getFactoryType() const noexcept    { return factoryType.get(); }

protected:
    /** The module is the base before this one: the handler knows it. */
    Chain (std::unique_ptr<Handler>, std::unique_ptr<FactoryType>);

private:
    const std::unique_ptr<Handler> handler;
    std::unique_ptr<FactoryType> factoryType;
};

} // namespace orva
