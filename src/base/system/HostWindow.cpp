#include "base/system/HostWindow.h"

#include <xcb/xcb.h>

namespace orva
{

#define XCB(name) get<decltype (xcb_##name)> ("xcb_" #name)

/** A connection of its own, and not one of Xlib, whose errors may end the host: windows close at any moment. */
class HostWindow::Display
{
public:
    explicit Display (xcb_window_t e) : editor (e)      { connection = XCB (connect) (nullptr, nullptr); }
    ~Display()                                          { XCB (disconnect) (connection); }

    bool pressKey (const juce::KeyPress& key)
    {
        const auto focused = ask (XCB (get_input_focus_reply), XCB (get_input_focus) (connection));
        const auto place = ask (XCB (query_tree_reply), XCB (query_tree) (connection, editor));

        if (focused == nullptr || place == nullptr)
            return false;

        // With the mouse over the editor, it also gets the keys of the windows around it.
        auto isFocused = focused->focus == editor;
        xcb_window_t host = 0;

        for (auto window = place->parent; window != 0 && window != place->root;)
        {
            isFocused = isFocused || focused->focus == window;

            const auto property = ask (XCB (get_property_reply), XCB (get_property) (connection, 0, window, getAtom ("WM_PROTOCOLS"), 0, 0, 0));

            if (property != nullptr && property->type != 0)     // windows that a window manager adds have none
                host = window;

            const auto next = ask (XCB (query_tree_reply), XCB (query_tree) (connection, window));
            window = next != nullptr ? next->parent : 0;
        }

        if (host == 0 || ! isFocused)
            return false;

        if (focused->focus == editor)
            giveKeyboardTo (host);

        if (const auto code = findKey (key))
            type (code, key.getModifiers(), place->parent, place->root);

        finish();
        return true;
    }

    bool isHidden()
    {
        const auto attributes = ask (XCB (get_window_attributes_reply), XCB (get_window_attributes) (connection, editor));
        return attributes != nullptr && attributes->map_state != XCB_MAP_STATE_VIEWABLE;
    }

private:
    template <typename Function>
    Function* get (const char* name)    { return reinterpret_cast<Function*> (library.getFunction (name)); }

    template <typename Reply, typename Request>
    std::unique_ptr<Reply, decltype (&std::free)> ask (Reply* (*getReply) (xcb_connection_t*, Request, xcb_generic_error_t**), Request request)
    {
        return { getReply (connection, request, nullptr), std::free };
    }

    /** Closing the connection may drop what the display hasn't read yet. */
    void finish()       { ask (XCB (get_input_focus_reply), XCB (get_input_focus) (connection)); }

    xcb_atom_t getAtom (const char* name)
    {
        const auto reply = ask (XCB (intern_atom_reply), XCB (intern_atom) (connection, 0, (uint16_t) std::strlen (name), name));
        return reply != nullptr ? reply->atom : 0;
    }

    /** Gives the keyboard as a window manager does, for a window of the host's own may be the one that listens. */
    void giveKeyboardTo (xcb_window_t host)
    {
        XCB (set_input_focus) (connection, XCB_INPUT_FOCUS_PARENT, host, XCB_CURRENT_TIME);

        xcb_client_message_event_t message {};
        message.response_type = XCB_CLIENT_MESSAGE;
        message.format = 32;
        message.window = host;
        message.type = getAtom ("WM_PROTOCOLS");
        message.data.data32[0] = getAtom ("WM_TAKE_FOCUS");
        XCB (send_event) (connection, 0, host, 0, reinterpret_cast<const char*> (&message));
    }

    /** The key on the keyboard, or 0. */
    xcb_keycode_t findKey (const juce::KeyPress& key)
    {
        const auto* setup = XCB (get_setup) (connection);
        const auto numKeys = (uint8_t) (setup->max_keycode - setup->min_keycode + 1);
        const auto symbols = ask (XCB (get_keyboard_mapping_reply), XCB (get_keyboard_mapping) (connection, setup->min_keycode, numKeys));

        if (symbols == nullptr)
            return 0;

        const auto code = (xcb_keysym_t) key.getKeyCode();
        const auto isCharacter = code >= 0x20 && code < 0x10000000;
        const auto symbol = isCharacter ? code : (0xff00 | (code & 0xff));
        const auto* first = reinterpret_cast<const xcb_keysym_t*> (symbols.get() + 1);
        const auto* end = first + symbols->length, *found = std::find (first, end, symbol);

        return found != end ? (xcb_keycode_t) (setup->min_keycode + (found - first) / symbols->keysyms_per_keycode) : findHeldKey (first, *symbols);
    }

    /** Letters of other alphabets have other symbols than characters. */
    xcb_keycode_t findHeldKey (const xcb_keysym_t* symbols, const xcb_get_keyboard_mapping_reply_t& mapping)
    {
        const auto held = ask (XCB (query_keymap_reply), XCB (query_keymap) (connection));
        const auto smallest = XCB (get_setup) (connection)->min_keycode;

        for (int i = 0; held != nullptr && i < (int) mapping.length / mapping.keysyms_per_keycode; ++i)
        {
            const auto code = smallest + i;
            const auto isModifier = (symbols[i * mapping.keysyms_per_keycode] & 0xfe00) == 0xfe00;

            if (! isModifier && (held->keys[code / 8] >> code % 8 & 1) != 0)
                return (xcb_keycode_t) code;
        }

        return 0;
    }

    void type (xcb_keycode_t code, juce::ModifierKeys modifiers, xcb_window_t window, xcb_window_t root)
    {
        xcb_key_press_event_t event {};
        event.detail = code;
        event.root = root;
        event.event = window;
        event.same_screen = 1;
        event.state = (uint16_t) ((modifiers.isShiftDown() ? XCB_MOD_MASK_SHIFT : 0) | (modifiers.isCtrlDown() ? XCB_MOD_MASK_CONTROL : 0)
                                  | (modifiers.isAltDown() ? XCB_MOD_MASK_1 : 0));

        for (const auto& [kind, mask] : { std::pair (XCB_KEY_PRESS, XCB_EVENT_MASK_KEY_PRESS), std::pair (XCB_KEY_RELEASE, XCB_EVENT_MASK_KEY_RELEASE) })
        {
            event.response_type = (uint8_t) kind;
            XCB (send_event) (connection, 1, window, mask, reinterpret_cast<const char*> (&event));
        }
    }

    juce::DynamicLibrary library { "libxcb.so.1" };     // hosts without windows may lack it
    xcb_connection_t* connection = nullptr;
    const xcb_window_t editor;
};

//==============================================================================
HostWindow::HostWindow (const juce::Component& editor)
{
    auto* peer = editor.getPeer();

    if (const auto handle = peer != nullptr ? reinterpret_cast<juce::pointer_sized_uint> (peer->getNativeHandle()) : 0)
        display = std::make_unique<Display> ((xcb_window_t) handle);
}

HostWindow::~HostWindow() = default;

bool HostWindow::pressKey (const juce::KeyPress& key)       { return display != nullptr && display->pressKey (key); }
bool HostWindow::isHidden()                                 { return display != nullptr && display->isHidden(); }

} // namespace orva
