#include "markdown/renderer/MarkdownRenderer.h"
#include "tests/support/Pictures.h"

#include <doctest/doctest.h>

using namespace orva;

TEST_CASE ("a page with all that it can hold")
{
    MarkdownRenderer page (R"(---
keywords: Setting up
---
A paragraph with **bold**, *italic*, `code` and [a link](/guide), which is long enough to be broken into two lines at this width.
## Lists and remarks
- A first line
- A second one with [another link](#part)
1. Number one
2. Number two, whose text is much longer than the page is wide, so that it has to go on below
> Something to remember
### Tables

| Name | What it does |
| --- | ------ |
| Gain | How **loud** it is |
| Pan | [Where](/pan) it comes from |

```javascript
const var knob = Content.addKnob("Gain", 0, 0);
```

$[Try it](/try)
![missing](/missing.png)
)");

    page.parse();
    REQUIRE (page.getParseResult().wasOk());

    const auto height = page.getHeightForWidth (500.0f);
    juce::Image image (juce::Image::ARGB, 540, (int) height + 40, true);
    juce::Graphics g (image);
    g.fillAll (page.getStyleData().backgroundColour);
    page.draw (g, { 20.0f, 20.0f, 500.0f, height });
    test::checkPicture (image, "markdown/data/page.png");
}
