int count = 0;

int groups (int a) { return a - (2 - 2) /* of them */ + (a / (4 * 2) - a % (7 * 3)); }
float sums (float x) { return x - (0.1f - x * (0.3f * x)) + (0.7f + x); }
float same (float x) { return (x - 0.1f) * 2.0f + x / 3.0f; }

int logic (int a)
{
    if (a > 2 && (a < 9 || a == 20))
    {
        return 1;
    }

    return !(a == 3 && a != 5);
}

float types (float x) { return int (x) * 2 + 0.5f; }
double less (double x) { return int (float ((x - 0.1)) * 0.3f) - 1; }
int compare (int a) { return a < int (4.5); }
float choose (float x) { return x > 0.0f ? int (x * 2.5f) : 2; }
float rest (float x) { return x * (1.0f); }

static const float Half = 1.0f;
float constants (float x) { return x * Half + (3 - (int (x * (0.2f)) - ((-1))) + 1.0f); }

int change (float x)
{
    count += int (x * 10.0f);
    count -= groups (count - (1 - 1));
    count /= (((int)x) ?: INT_MIN);
    return count + 1000 % ((((int)x - 1)) ?: 1);
}
