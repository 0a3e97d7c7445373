/*  The presets of the user, as the interface shows them. */

namespace Presets
{
    const var paths = [];       // of the items of the menu, in their order

    inline function getName()
    {
        local name = Engine.getCurrentUserPresetName();
        return name == "" ? "Choose a preset" : name;
    }

    /** A line for each preset, below the name of its bank. */
    inline function getMenu()
    {
        local menu = "";
        local lastBank = "";
        local list = Engine.getUserPresetList();
        list.sort();
        paths.clear();

        for (path in list)
        {
            local slash = path.lastIndexOf ("/");
            local bank = path.substring (0, slash);

            if (bank != lastBank)
                menu += "**" + bank + "**\n";

            menu += path.substring (slash + 1, path.length) + "\n";
            lastBank = bank;
            paths.push (path);
        }

        return menu;
    }

    /** Items count from 1. */
    inline function load (item)
    {
        Engine.loadUserPreset (paths[item - 1]);
    }

    /** -1 loads the preset before the present one, 1 the next. */
    inline function step (direction)
    {
        if (direction < 0)
            Engine.loadPreviousUserPreset (false);
        else
            Engine.loadNextUserPreset (false);
    }
}
