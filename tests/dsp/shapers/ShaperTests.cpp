#include "dsp/shapers/FuncShaper.h"
#include "dsp/shapers/InternalSaturator.h"
#include "dsp/shapers/TableShapers.h"

#include <doctest/doctest.h>

using namespace orva;

namespace
{
template <class Function>
float shape (float x)    { return FuncShaper<Function>().getSingleValue (x); }

template <class Shaper>
std::unique_ptr<Shaper> makeWithSquares()
{
    auto shaper = std::make_unique<Shaper>();

    for (int i = 0; i < 512; ++i)
        shaper->getTable().getWritePointer()[i] = static_cast<float> (i * i) / (512.0f * 512.0f);

    return shaper;
}
} // namespace

TEST_CASE ("shapers bend single values and blocks alike")
{
    using F = ShapeFunctions;

    struct Case { float (*function) (float); float input, output; };

    for (const auto& c : { Case { shape<F::Linear>, 3.3f, 3.3f },
                           Case { shape<F::Atan>, -1.0f, -juce::MathConstants<float>::pi / 4.0f },
                           Case { shape<F::Tanh>, 1.0f, 0.76159f },
                           Case { shape<F::Sin>, 1.0f, 0.84147f },
                           Case { shape<F::Asinh>, 1.0f, 0.88137f },
                           Case { shape<F::Square>, 2.0f, 1.0f },
                           Case { shape<F::Square>, -0.5f, -0.25f },
                           Case { shape<F::SquareRoot>, -0.25f, -0.5f },
                           Case { shape<F::TanCos>, 1.0f, 0.97161f },
                           Case { shape<F::Chebichev1>, 4.0f, 1.0f },
                           Case { shape<F::Chebichev1>, 2.0f, -1.0f },
                           Case { shape<F::Chebichev2>, std::cos (0.4f), std::cos (2.0f) },
                           Case { shape<F::Chebichev3>, std::cos (0.4f), std::cos (2.8f) } })
        CHECK (c.function (c.input) == doctest::Approx (c.output));

    InternalSaturator saturator;
    CHECK (saturator.getSingleValue (0.5f) == 0.5f);
    saturator.setAmount (1.0f / 3.0f);

    float left[] { 0.5f, 1.0f }, right[] { -0.5f, 0.0f };
    saturator.processBlock (left, right, 2);
    CHECK (left[0] == doctest::Approx (2.0f / 3.0f));
    CHECK (left[1] == doctest::Approx (1.0f));
    CHECK (right[0] == doctest::Approx (-2.0f / 3.0f));
    CHECK (right[1] == 0.0f);

    saturator.setAmount (-50.0f);
    CHECK (std::isfinite (saturator.getSingleValue (0.51f)));
}

TEST_CASE ("shapers with a table read it in their own ways")
{
    const auto symmetrical = makeWithSquares<TableShaper>();
    const auto poly = makeWithSquares<PolytableShaper>();
    const auto asymmetrical = makeWithSquares<PolytableAsymetricalShaper>();
    const auto last = 511.0f * 511.0f / (512.0f * 512.0f);

    CHECK (symmetrical->getSingleValue (-7.0f) == -last);
    CHECK (symmetrical->getSingleValue (0.0f) == 0.0f);
    CHECK (symmetrical->getSingleValue (100.0f / 511.0f) == doctest::Approx (10000.0f / (512.0f * 512.0f)));
    CHECK (poly->getSingleValue (511.0f / 512.0f) == last);
    CHECK (poly->getSingleValue (0.5f) == 0.25f);
    CHECK (asymmetrical->getSingleValue (-2.0f) == -1.0f);
    CHECK (asymmetrical->getSingleValue (0.0f) == -0.5f);
    CHECK (asymmetrical->getSingleValue (1.0f) == 2.0f * last - 1.0f);
}
