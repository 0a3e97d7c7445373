#pragma once

#include "markdown/links/MarkdownLink.h"

namespace orva
{

/** A component that knows the page which explains it. */
class ComponentWithDocumentation
{
public:
    virtual ~ComponentWithDocumentation() = default;

    /** Invalid when there is none. */
    virtual MarkdownLink getDocumentationLink() const = 0;
};

} // namespace orva
