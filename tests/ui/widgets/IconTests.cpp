#include <doctest/doctest.h>
#include "base/icons/ChainBarPathFactory.h"
#include "markdown/text/PageIcons.h"
#include "ui/documentation/TopbarPaths.h"
#include "ui/expansions/ExpansionPathFactory.h"
#include "ui/panels/mpe/MPEPanelLookAndFeel.h"
#include "ui/widgets/WaveformIcons.h"

using namespace orva;

TEST_CASE_TEMPLATE ("icons: there is something to see of each", Icons, ChainBarPathFactory, ExpansionPathFactory, MPEIcons, PageIcons, TopbarPaths, WaveformIcons)
{
    const Icons icons;
    icons.createPath ("none");      // compares all
    CHECK_FALSE (icons.getKnownIds().isEmpty());

    for (const auto& id : icons.getKnownIds())
    {
        CAPTURE (id.toStdString());
        CHECK_FALSE (icons.createPath (id).isEmpty());
    }
}
