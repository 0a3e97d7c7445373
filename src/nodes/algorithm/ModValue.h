#pragma once

namespace scriptnode
{

/** A value that a node sends to its modulation targets once after each change. */
class ModValue
{
public:
    void set (double newValue) noexcept
    {
        value = newValue;
        changed = true;
    }

    void setIfDifferent (double newValue) noexcept
    {
        if (newValue != value)
            set (newValue);
    }

    double get() const noexcept    { return value; }

    /** True once after each change; then it writes the value. */
    bool getChanged (double& result) noexcept
    {
        if (! changed)
            return false;

        result = value;
        changed = false;
        return true;
    }

private:
    double value = 0.0;
    bool changed = false;
};

} // namespace scriptnode
