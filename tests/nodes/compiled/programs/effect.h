span<float, 65536> line;
wrap<65536> writePosition = { 0 };
wrap<65536> readPosition = { 0 };
double rate = 44100.0;
int delay = 10000;
float feedback = 0.0f;

void prepare (double sampleRate, int blockSize, int numChannels)
{
    rate = sampleRate;
}

void reset()
{
    for (auto& s : line)
    {
        s = 0.0f;
    }
}

void setSeconds (double value)
{
    delay = Math.min (Math.max ((int)(value * rate), 1), 65535);
}

void setFeedback (double value)
{
    feedback = (float)value;
}

float processSample (float input)
{
    readPosition = writePosition - delay;
    const float echo = line[readPosition];
    line[writePosition] = input + echo * feedback;
    writePosition = writePosition + 1;
    return input + echo;
}
