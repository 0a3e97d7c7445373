// Programs as people write them in the signal language. Native.cc compiles the same text as C++.

float factor = 0.9999f;

void gain (block b)
{
    for (auto& s : b)
    {
        s *= factor;
    }
}

float pole = 0.0f;

void onePole (block b)
{
    for (auto& s : b)
    {
        // Goes a tenth of the way to the input: a constant 1 gives 0.1, 0.19, 0.271. The state
        // lives on between blocks.
        pole += (s - pole) * 0.1f;
        s = pole;
    }
}

float z1 = 0.0f;
float z2 = 0.0f;

void biquad (block b)
{
    for (auto& s : b)
    {
        float out = (0.2f * s) + z1;
        // Needs the z2 of the previous sample, so it must come before the next line.
        z1 = ((0.3f * s) + (0.5f * out)) + z2;
        z2 = (0.2f * s) - (0.2f * out);
        s = out;
    }
}

double carrier = 0.0;
double modulator = 0.0;

void fm (block b)
{
    for (auto& s : b)
    {
        modulator += 0.013;
        carrier += 0.05;
        s = (float)Math.sin (carrier + (2.0 * Math.sin (modulator)));
    }
}

float drive = 3.0f;

void saturator (block b)
{
    for (auto& s : b)
    {
        // Noise of up to 0.5 becomes 1.5 here and 0.6 below, so the clamp isn't reached. At the
        // clamp the result would be 0.8.
        float x = Math.range (s * drive, -4.0f, 4.0f);
        s = x / (1.0f + Math.abs (x));
    }
}

span<float, 16384> line = { 0.0f };
wrap<16384> writePosition = { 0 };
wrap<16384> readPosition = { 5000 };

// Reading runs 5000 places ahead of writing in a ring of 16384, so a sample comes back after 16384
// - 5000 = 11384 samples.
void delay (block b)
{
    for (auto& s : b)
    {
        float old = line[readPosition];
        line[writePosition] = s;
        s = (s * 0.5f) + (old * 0.5f);
        writePosition = writePosition + 1;
        readPosition = readPosition + 1;
    }
}

span<float, 512> wave = { 0.5f };
double phase = 0.0;

void wavetable (block b)
{
    for (auto& s : b)
    {
        int index = (int)phase;
        float fraction = (float)(phase - (double)index);
        wrap<512> i = { 0 };
        i = index;
        float low = wave[i];
        // At phase 511.5 the index is 511 and this wraps from 512 to 0, so the last value blends
        // into the first.
        i = index + 1;
        float high = wave[i];
        s = low + ((high - low) * fraction);
        phase += 1.37;
        // One subtraction is enough, as a step is far smaller than the table: 512.87 becomes 0.87.
        phase = phase >= 512.0 ? phase - 512.0 : phase;
    }
}

float level = 0.0f;
int isRising = 1;

// Rises in a straight line for about 1000 samples, then decays for about 9200 until it is below
// 0.01, and starts again.
void envelope (block b)
{
    for (auto& s : b)
    {
        if (isRising == 1)
        {
            level += 0.001f;

            if (level >= 1.0f)
            {
                isRising = 0;
            }
        }
        else
        {
            level *= 0.9995f;

            if (level < 0.01f)
            {
                isRising = 1;
            }
        }

        s *= level;
    }
}

span<float, 1024> combLine = { 0.0f };
wrap<1024> combPosition = { 0 };
float damped = 0.0f;

void comb (block b)
{
    for (auto& s : b)
    {
        // Read before the same place is overwritten, which makes the delay the full 1024 samples.
        float old = combLine[combPosition];
        damped += (old - damped) * 0.4f;
        combLine[combPosition] = s + (damped * 0.7f);
        combPosition = combPosition + 1;
        s = old;
    }
}

int seed = 1;

void noise (block b)
{
    for (auto& s : b)
    {
        seed = (seed * 1103515245) + 12345;
        // Replaces the input. The factor brings the range of a 32-bit int to about ±0.988.
        s = (float)seed * 0.00000000046f;
    }
}

void waveshaper (block b)
{
    for (auto& s : b)
    {
        float x = Math.min (Math.max (s * 1.5f, -1.0f), 1.0f);
        float squared = x * x;
        // At x = 1 the factor is 1.5 - 0.6 + 0.1 = 1, so the curve meets the clamp at ±1.
        s = x * ((1.5f - (0.6f * squared)) + ((0.1f * squared) * squared));
    }
}
