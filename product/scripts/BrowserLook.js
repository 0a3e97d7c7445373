/*  How the preset browser looks, with its questions. Interface.js opens it from the preset's name. */

inline function drawFrame (g, area, isBright)
{
    g.setColour (Paint.groundBottom);
    g.fillRoundedRectangle (area, 6);
    g.setColour (isBright ? Paint.copper : Paint.edge);
    g.drawRoundedRectangle ([area[0] + 0.5, area[1] + 0.5, area[2] - 1, area[3] - 1], 6, 1);
}

look.registerFunction ("drawPresetBrowserBackground", function (g, obj)
{
    g.fillAll (obj.bgColour);
});

look.registerFunction ("drawPresetBrowserColumnBackground", function (g, obj)
{
    drawFrame (g, obj.area, false);
    g.setFont ("Oxygen", 15);
    g.setColour (Paint.quiet);
    g.drawText (obj.text == "Select a Column" ? "Select a Category" : obj.text, obj.area);
});

look.registerFunction ("drawPresetBrowserListItem", function (g, obj)
{
    var area = obj.area;
    var x = obj.columnIndex == 2 ? 36 : 12;

    if (obj.selected)
    {
        g.setColour (Paint.copperLow);
        g.fillRoundedRectangle ([area[0] + 1, area[1], area[2] - 2, area[3]], 4);
    }

    g.setFont (obj.selected ? "Oxygen Bold" : "Oxygen", 15);
    g.setColour (Paint.cream);
    g.drawAlignedText (obj.text, [x, area[1], area[2] - x - 8, area[3]], "left");
});

look.registerFunction ("drawPresetBrowserTag", function (g, obj)
{
    // Filled: the loaded preset has it. Framed: the presets that are listed have it.
    var area = obj.area;

    g.setColour (obj.value ? (obj.blinking ? Paint.copper : Paint.copperLow) : (obj.blinking ? Paint.edge : Paint.field));
    g.fillRoundedRectangle (area, area[3] / 2);
    g.setColour (obj.selected ? Paint.copperHigh : Paint.edge);
    g.drawRoundedRectangle ([area[0] + 1, area[1] + 1, area[2] - 2, area[3] - 2], area[3] / 2 - 1, obj.selected ? 2 : 1);
    g.setFont ("Oxygen", 13);
    g.setColour (obj.selected || obj.value ? Paint.cream : Paint.quiet);
    g.drawText (obj.text, area);
});

look.registerFunction ("drawPresetBrowserSearchBar", function (g, obj)
{
    drawFrame (g, obj.area, false);
    g.setColour (Paint.copper);
    g.fillPath (obj.icon, 0);
});

look.registerFunction ("drawPresetBrowserDialog", function (g, obj)
{
    var area = [obj.area[0] - 20, obj.area[1] - 30, obj.area[2] + 40, obj.area[3] + 50];

    g.fillAll (0xCC0B1518);
    g.setColour (Paint.field);
    g.fillRoundedRectangle (area, 8);
    g.setColour (Paint.edge);
    g.drawRoundedRectangle (area, 8, 1);

    g.setFont ("Oxygen Bold", 18);
    g.setColour (Paint.cream);
    g.drawText (obj.title, [area[0] + 20, area[1] + 12, area[2] - 40, 24]);
    g.setFont ("Oxygen", 15);
    g.setColour (Paint.quiet);
    g.drawText (obj.text, [area[0] + 20, area[1] + 38, area[2] - 40, 40]);

    if (obj.labelArea[2] > 0)
        drawFrame (g, obj.labelArea, true);
});

// Messages, such as the browser's when it exports
look.registerFunction ("drawAlertWindow", function (g, obj)
{
    var area = obj.area;

    g.fillAll (Paint.field);
    g.setColour (Paint.edge);
    g.drawRect (area, 1);
    g.setFont ("Oxygen Bold", 18);
    g.setColour (Paint.cream);
    g.drawText (obj.title, [area[0] + 20, area[1] + 12, area[2] - 40, 24]);
});

look.registerFunction ("drawDialogButton", function (g, obj)
{
    drawFrame (g, [1, 1, obj.area[2] - 2, obj.area[3] - 2], obj.over || obj.value);
    g.setFont ("Oxygen Bold", 14);
    g.setColour (obj.over || obj.value ? Paint.copperHigh : Paint.cream);
    g.drawText (obj.text, obj.area);
});

look.registerFunction ("drawScrollbar", function (g, obj)
{
    g.setColour (obj.over || obj.down ? Paint.copper : Paint.edge);
    g.fillRoundedRectangle ([obj.handle[0] + 2, obj.handle[1] + 2, obj.handle[2] - 4, obj.handle[3] - 4], 2);
});
