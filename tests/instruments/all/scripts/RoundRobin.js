// Chooses the group of each note itself: one after the other.

reg group = 0;

Sampler.enableRoundRobin(false);
Sampler.refreshRRMap();

function onNoteOn()
{
    group = group % Math.max(1, Sampler.getRRGroupsForMessage(Message.getNoteNumber(), Message.getVelocity())) + 1;
    Sampler.setActiveGroup(group);
}

function onNoteOff()
{
}

function onController()
{
}

function onTimer()
{
}

function onControl(number, value)
{
}
