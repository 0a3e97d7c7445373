/*
BEGIN_TEST_DATA
  f: main
  ret: int
  args: int
  input: 12
  error: "Line 14: constant index out of bounds"
END_TEST_DATA
*/
span<int, 4> data = { 1, 2, 3, 4 };

int main (int x)
{
    return data[4];
}
