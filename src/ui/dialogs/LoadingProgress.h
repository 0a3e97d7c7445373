#pragma once

#include "base/notices/GroupedTimer.h"

namespace orva
{

class MainController;

/** Shows in the plug-in window how far the samples are loaded, or an expansion is installed, when that takes more than a moment. An
    interface that shows it by itself (`ScriptPanel::setLoadingCallback`) is left alone. */
class LoadingProgress : private GroupedTimer
{
public:
    explicit LoadingProgress (MainController&);

private:
    void timerCallback() override;

    MainController& controller;
    bool wasLoading = false;
};

} // namespace orva
