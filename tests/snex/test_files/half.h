/*
BEGIN_TEST_DATA
  f: main
  ret: block
  args: block
  input: "ramp.wav"
  output: "half.wav"
END_TEST_DATA
*/
block main (block b)
{
    for (auto& s : b)
        s *= 0.5f;

    return b;
}
