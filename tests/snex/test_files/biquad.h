/*
BEGIN_TEST_DATA
  f: main
  ret: float
  args: float
  input: 1.0
  output: 0.3888
  error: ""
END_TEST_DATA
*/
struct Biquad
{
    float b0 = 0.2f;
    float b1 = 0.4f;
    float a1 = -0.5f;
    float z1 = 0.0f;

    float process (float x)
    {
        float out = (b0 * x) + z1;
        z1 = (b1 * x) - (a1 * out);
        return out;
    }
};

Biquad filter;

/** The third value of the step response, less its last digits */
float main (float x)
{
    filter.process (x);
    filter.process (x);
    float y = filter.process (x);
    return y - 0.5612f;
}
