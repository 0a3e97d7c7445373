#include "tests/scripting/engine/ScriptFixture.h"

using orva::test::check;

TEST_SUITE ("Built-in classes")
{
    TEST_CASE ("Math keeps integers where the result is one")
    {
        check ({
            { "r = [Math.abs (-3), Math.abs (-3.0), Math.abs (true)];",         "[3 3.0 1]" },
            { "r = [Math.round (2.5), Math.round (3.5), Math.round (-0.5), Math.round (7)];", "[2 4 0 7]" },
            { "r = [Math.min (1, 2.5), Math.min (2, 1), Math.max (2, 1.0)];",   "[1.0 1 2.0]" },
            { "r = [Math.range (5, 0.5, 3.7), Math.range (5.0, 0.5, 3.7)];",    "[3 3.7]" },
            { "r = [Math.sign (-7), Math.sign (0.0), Math.sign (0.5)];",        "[-1 0.0 1.0]" },
            { "r = [Math.floor (2.7), Math.ceil (1.2), Math.sqr (3), Math.pow (2, 10)];", "[2.0 2.0 9.0 1024.0]" },
            { "r = [Math.randInt (3, 3), Math.randInt (5, 2)];",                "[3 5]" },
            { "r = Math.toDegrees (Math.PI) == 180.0 && Math.SQRT1_2 < 0.7072 && Math.LOG10E > 0.43;", "true" },
            { "r = 1; for (i = 0; i < 1000; i++) { var x = Math.randInt (-2, 3); var y = Math.random(); if (x < -2 || x > 2 || y < 0 || y >= 1) r = 0; }", "1" },
            { "Math.sin();",    "Call to Math.sin(): argument number mismatch : 0 (Expected : 1)" },
            { "Math.sin (1, 2);",   "Too many arguments in API call Math.sin(). Expected: 1" },
            { "Math.sine (1);", "Function / constant not found: Math.sine" }
        });
    }

    TEST_CASE ("Global functions")
    {
        check ({
            { "r = [parseInt (3.9), parseInt (-3.9), parseInt ('  42abc'), parseInt ('-12'), parseInt ('')];", "[3 -3 42 -12 0]" },
            { "r = [parseInt ('0x1F'), parseInt ('0xG1'), parseInt ('0X1F'), parseInt ('017'), parseInt ('0.5'), parseInt ('09')];", "[31 1 1 15 5 0]" },
            { "r = [Integer.parseInt ('7'), charToInt ('A'), charToInt ('é'), charToInt ('')];", "[7 65 233 0]" },
            { "r = trace ({a: [1, 2.5]});",                     "'{\r\n  \"a\": [\r\n    1,\r\n    2.5\r\n  ]\r\n}'" },
            { "var parseInt = function (x) { return 'mine'; }; r = parseInt ('1');", "'mine'" }
        });
    }

    TEST_CASE ("String")
    {
        check ({
            { "var s = 'hello'; r = [s.substring (1, 3), s.substring (2), s.substring (-3, 2), s.substring (3, 100)];", "['el' '' 'he' 'lo']" },
            { "var s = 'hello'; r = [s.indexOf (''), s.lastIndexOf (''), s.indexOf ('l'), s.lastIndexOf ('l'), s.indexOf ('x')];", "[0 -1 2 3 -1]" },
            { "r = ['aaa'.replace ('a', 'aa'), 'abc'.replace ('', 'x'), 'a-b-c'.replace ('-')];", "['aaaaaa' 'abc' 'abc']" },
            { "r = ['a,,b,'.split (','), ''.split (','), 'ab'.split (''), 'a;b,c'.split (';,')];", "[['a' '' 'b' ''] void ['a' 'b'] ['a' 'b,c']]" },
            { "var s = 'aé'; r = [s.charAt (1), s.charCodeAt (1), s.charCodeAt (2), s.charCodeAt (-1), s.length];", "['é' 233 0 0 2]" },
            { "r = [String.fromCharCode (8364), ''.fromCharCode (0), ''.fromCharCode (1114112)];", "['€' '' '']" },
            { "r = [' \t text \n'.trim(), 'a'.concat (1, 'b'), 'Äb'.toLowerCase(), 'äb'.toUpperCase()];", "['text' 'a1b' 'äb' 'ÄB']" },
            { "String.twice = function() { return this + this; }; r = 'ab'.twice();", "'abab'" }
        });
    }

    TEST_CASE ("Array, Object and JSON")
    {
        check ({
            { "var a = [1, 2, 1]; a.remove (1); r = [a, a.contains (2.0), a.contains (3)];", "[[2] true false]" },
            { "var a = [1, 2]; r = [a.push (3, 4), a];",        "[4 [1 2 3 4]]" },
            { "var a = [2.5, 1, 2]; a.sort(); var b = ['b', 'a']; b.sort(); r = [a, b];", "[[1 2 2.5] ['b' 'a']]" },
            { "var a = [{}, {}]; a.sort();",                    "Can't compare arrays or objects" },
            { "var a = ['a', 'b']; a.insert (-1, 'x', 'y'); r = a;", "['y' 'a' 'b' 'x']" },
            { "var a = [1, 2, 3]; a.insert (1, 7, 8); a.reverse(); r = a;", "[3 2 8 7 1]" },
            { "var a = [1, 2, 3]; r = [a.indexOf (2), a.indexOf (1, 1), a.indexOf (1.0), a.indexOf (1.0, 0, 1), a.indexOf (3, -5)];", "[1 -1 0 -1 2]" },
            { "r = [[1, 2].join(), [].join (','), [1, 'a'].join ('-'), Array.isArray ([]), Array.isArray (1)];", "['12' '' '1-a' true false]" },
            { "var a = [1]; a.reserve (100); a.clear(); r = a;", "[]" },
            { "var o = {list: [1]}; var c = o.clone(); c.list.push (2); r = [o.list, c.list];", "[[1] [1 2]]" },
            { "r = [JSON.stringify(), JSON.stringify ('a')];",  "['null' '\"a\"']" },

            { "r = JSON.stringify ({ f: function() {}, list: [function() {}, undefined, 1 / 0] });", "'{\r\n  \"list\": [\r\n    null,\r\n    null,\r\n    null\r\n  ]\r\n}'" },

            // Objects that contain themselves
            { "var a = []; a.push (a); JSON.stringify (a);",    "Object contains itself or is nested too deeply" },
            { "var o = {}; o.me = o; o.clone();",               "Object contains itself or is nested too deeply" },
            { "var a = []; a.push (a); var b = []; b.push (b); r = a == b;", "Object contains itself or is nested too deeply" },
            { "var a = [1]; for (i = 0; i < 100; i++) a = [a, a]; JSON.stringify (a);", "Object is too large" },
            { "var s = 'a'; while (true) s += s;",              "The text is too long" },
            { "var s = 'a'; while (true) s = s.replace ('a', 'aa').concat (s);", "The text is too long" },
            { "var s = 'aa'; while (true) s = s.replace ('a', s);", "The text is too long" },
            { "var s = 'a'; while (true) s = [s, s].join ('');", "The text is too long" },
            { "var s = 'a'; while (true) s = JSON.stringify ([s, s]);", "The text is too long" }
        });
    }
}
