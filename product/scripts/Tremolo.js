/*  How far the tremolo goes, by its knob and by the modulation wheel: the wheel brings what the knob leaves.

    The knob's module and the wheel's both include this, since they hear their controls on different threads. */

const var tremoloLfo = Synth.getModulator ("Tremolo");
Globals.wheel = 0.0;    // from 0 to 1

inline function updateTremoloDepth()
{
    tremoloLfo.setIntensity (0.85 * (Globals.tremoloDepth + (1.0 - Globals.tremoloDepth) * Globals.wheel));
}
