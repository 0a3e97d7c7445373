// The signal language and C++ both compile this, and must compute the same.

float state = 0.25f;
double phase = 0.1;
int counter = 7;
span<float, 8> table = { 0.5f, -1.25f, 3.0f, 0.0f, 2.5f, -7.75f, 100.0f, 0.001f };

struct Filter
{
    float z1 = 0.0f;
    float z2 = 0.0f;

    float process (float x)
    {
        float out = (0.2f * x) + z1;
        z1 = ((0.4f * x) - (out * -0.5f)) + z2;
        z2 = (0.2f * x) - (out * 0.3f);
        return out;
    }
};

Filter filter;

int gcd (int a, int b)
{
    int r = a % b;
    int s = r == 0 ? b : (b % r);
    return s == 0 ? r : s;
}

void smooth (float& value, float target)
{
    value += (target - value) * 0.1f;
}

float numbers (float x)
{
    smooth (state, x);
    phase = phase + ((double)x * 0.01);
    float y = (float)Math.sin (phase) * state;

    if ((y > 0.1f) && (x < 100.0f))
    {
        counter += (int)(y * 50.0f);
        return filter.process (y / (x + 0.7f));
    }
    else
    {
        counter--;
    }

    return filter.process (Math.exp (y) - (x * x));
}

float loops (float x)
{
    float sum = 0.0f;

    for (auto& t : table)
    {
        if (t > 50.0f)
        {
            continue;
        }

        t = (t * 0.9f) + x;
        sum += t / 3.0f;

        if (sum > 1000.0f)
        {
            break;
        }
    }

    return sum - table[2];
}

int whole (int a)
{
    int b = ((a * 31) + counter) % 1000;
    b += gcd (a, 36) / 2;
    return (b > 500) || (a == 3) ? (0 - b) * a : b;
}
