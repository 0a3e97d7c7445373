// A tile for each panel that an interface can hold, one a line. It has the name of its panel.

inline function addPanelTile (type)
{
    place (Content.addFloatingTile (type, 0, 0)).setContentData ({ "Type": type });
}

addPanelTile ("Empty");
addPanelTile ("HorizontalTile");
addPanelTile ("Keyboard");
addPanelTile ("Spacer");
addPanelTile ("TooltipPanel");
addPanelTile ("VerticalTile");
addPanelTile ("VisibilityToggleBar");
