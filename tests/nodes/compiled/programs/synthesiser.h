double rate = 44100.0;
double phase = 0.0;
double step = 0.0;
float level = 0.0f;
float target = 0.0f;
float softness = 0.0f;

void prepare (double sampleRate, int blockSize, int numChannels)
{
    rate = sampleRate;
}

void reset()
{
    phase = 0.0;
    level = 0.0f;
}

void handleEvent (OrvaEvent& event)
{
    const int type = event.dword1 % 256;

    if (type == 1)
    {
        const double semitones = (double)event.getNoteNumber() - 69.0;
        step = 440.0 * Math.pow (2.0, semitones / 12.0) / rate;
        target = (float)event.getVelocity() / 127.0f;
    }

    if (type == 2)
    {
        target = 0.0f;
    }
}

void setSoftness (double value)
{
    softness = (float)value;
}

void processFrame (block frame)
{
    phase = Math.fmod (phase + step, 1.0);
    level += (target - level) * 0.002f;

    const float sine = (float)Math.sin (phase * 2.0 * Math.PI);
    const float saw = (float)phase * 2.0f - 1.0f;
    const float sample = saw + (sine - saw) * softness;

    for (auto& s : frame)
    {
        s += sample * level;
    }
}
