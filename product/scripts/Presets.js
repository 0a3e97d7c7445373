/*  The presets of the user, as the interface shows them. */

namespace Presets
{
    const var paths = [];       // of the items of the menu, in their order

    inline function getName()
    {
        local name = Engine.getCurrentUserPresetName();
        return name == "" ? "Choose a preset" : name;
    }

    /** A line for each preset, below the name of its folder. */
    inline function getMenu()
    {
        local menu = "";
        local lastFolder = "";
        local list = Engine.getUserPresetList();
        local parts, folder;

        paths.clear();

        for (path in list)
        {
            parts = path.split ("/");
            folder = parts.length > 1 ? parts[parts.length - 2] : "My presets";

            if (folder != lastFolder)
                menu += "**" + folder + "**\n";

            menu += parts[parts.length - 1] + "\n";
            lastFolder = folder;
            paths.push (path);
        }

        return menu;
    }

    /** The place of the present one among the items, or -1. */
    inline function getIndex()
    {
        local name = Engine.getCurrentUserPresetName();

        for (i = 0; i < paths.length; i++)
        {
            if (paths[i] == name || paths[i].indexOf ("/" + name) == paths[i].length - name.length - 1)
                return i;
        }

        return -1;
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
