import { expect, test } from "vitest";
import { interpretLayoutScript } from "./interpret.ts";

const run = (code: string) => interpretLayoutScript(code, { data: { els: [{ id: "a", x: 5 }] }, functions: {} });

test.each([
  ["let [a, , b] = [1, 2, 3]; a += b ** 2; return [a++, a, --b, -7 % 3]", [10, 11, 2, -1]],
  ["let s = 0; for (let i = 0; ; i++) { if (i % 2) continue; if (i > 6) break; s += i } return s", 12],
  [
    "const out = []; for (const c of 'a😀') out.push(c); while (out.length < 3) out.unshift(0); return out",
    [0, "a", "😀"],
  ],
  ["function f(n) { return n ? f(n - 1) + 1 : 0 } return f(63)", 63],
  ["const count = (n => () => ++n)(4); count(); return count()", 6],
  ["{ const els = 1 } return { ...els[0], ['k' + 1]: 2, x: 6 }", { id: "a", x: 6, k1: 2 }],
  [
    "return [typeof nope, typeof Math.max, 'a' + [1, [2]], '2' * '3', '10' < '9', 1 == '1', null == 0, null ?? 3]",
    ["undefined", "object", "a1,2", 6, true, true, false, 3],
  ],
  ["return [els[9]?.text.trim(), els[0]?.x, Math.nope?.(1)]", [undefined, 5, undefined]],
  // biome-ignore lint/suspicious/noTemplateCurlyInString: the template is the script's
  ["return `${els.length} of ${[1, null, 'a', , {}].join('-')}`", "1 of 1-null-a--{}"],
  [
    "return [[10, 9, 1].sort(), [10, 9, 1].sort((a, b) => a - b), ['1', '2'].map(Number).reduce((a, b) => a + b), [0 / 0].includes(0 / 0)]",
    [[1, 10, 9], [1, 9, 10], 3, true],
  ],
  [
    "return [Object.keys({ b: 1, 2: 1, a: 1 }), Object.keys([1]), Math.round(-2.5), Math.max(...[1, '7']), String()]",
    [["2", "b", "a"], [], -2, 7, "undefined"],
  ],
  [
    "return [' A,b '.trim().toLowerCase().split(','), 'abcd'.slice(-3, 3), JSON.parse(JSON.stringify({ a: [1, 'x'] }))]",
    [["a", "b"], "bc", { a: [1, "x"] }],
  ],
  [
    "const r = /^q\\d/gi; return [r.test('Q1'), r.test('Q1'), /b/y.test('ab'), /^[\\s]\\s\\S$/.test('\u3000\u00a0文'), /[\\u4e00-\\u9fa5]/.test('a文'), /(?<!a)b/.test('ab'), /[\\S]/.test('\u3000')]",
    [true, true, false, true, true, false, false],
  ],
  ["return /^(a+)+$/.test('aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa!')", false],
])("%s", (code, result) => {
  expect(run(code)).toEqual(result);
});

test.each([
  ["const els = 1", 'Identifier "els" has already been declared'],
  ["f(); function f() {}", 'Unknown identifier "f". Only the documented'],
  ["x = 1", 'Cannot assign to unknown identifier "x"'],
  ["try {} catch {}", 'Statement type "TryStatement" is not supported'],
  ["const { x } = els[0]", "Variable declarations must use identifiers or flat array destructuring"],
  ["for (const [a] of [[1]]);", "for...of variables must be simple identifiers"],
  ["let a = 1; a &&= 2", 'Binary operator "&&" is not supported'],
  ["'' + {}", "Cannot convert an object"],
  ["return 0 / 0", "non-finite number"],
  ["return Math.max", "Unsupported layout-script value type: function"],
  ["[][10001] = 1", 'Array property "10001" cannot be assigned'],
  ["throw { a: 1 }", '{"a":1}'],
  ["/a(?=b)/.test('ab')", "lookahead, backreferences"],
  ["let = = 2", "Unexpected token"],
])("%s fails", (code, message) => {
  expect(() => run(code)).toThrow(message);
});

const TOO_MUCH = "memory and work limit";
const LONG = "let s = 'a'; for (let i = 0; i < 19; i++) s += s;";
const SHARED = "let a = [1]; for (let i = 0; i < 60; i++) a = [a, a];";
const WIDE = "const a = []; a[9999] = 1;";

test.each([
  ["\nwhile (true) {}", "25,000 step limit near line 2"],
  ["const a = [1]; for (const x of a) a.push(x)", "step limit"],
  ["function f(n) { return n ? f(n - 1) : 0 } f(64)", "call-depth limit (64)"],
  ["let s = 'ab'; while (true) s += s", TOO_MUCH],
  ["let a = [1]; while (true) a = [...a, ...a]", TOO_MUCH],
  ["let s = '\"'; while (true) s = JSON.stringify(s)", TOO_MUCH],
  [`${SHARED} return a`, TOO_MUCH],
  [`${SHARED} JSON.stringify(a)`, TOO_MUCH],
  [`${SHARED} '' + a`, TOO_MUCH],
  [`${LONG} ${WIDE} a.join(s)`, TOO_MUCH],
  [`${LONG} while (true) s.split('')`, TOO_MUCH],
  [`${LONG} s.includes(s.slice(0, 200000) + 'b' + s.slice(0, 300))`, TOO_MUCH],
  [`${LONG} /(a|aa){500}b/.test(s)`, TOO_MUCH],
  [`/(${".?".repeat(150)}){999}/.test("a")`, TOO_MUCH],
  [`${LONG} for (let i = 0; i < 10; i++) s.toUpperCase()`, TOO_MUCH],
  [`/[${"!-文".repeat(100)}]/i.test("a")`, TOO_MUCH],
  [`/[${"\\S".repeat(100)}]/i.test("a")`, TOO_MUCH],
  [`if (false) /${"\\p{L}".repeat(81)}/ui`, "400 characters long at most"],
  ["if (false) /\\p{RGI_Emoji}/vi", 'flag "v" is not supported'],
  [`${WIDE} while (true) a.sort()`, TOO_MUCH],
  ["const a = []; a.push(a); return a", "nested too deeply"],
])("%s is stopped", (code, message) => {
  expect(() => run(code)).toThrow(message);
});

test.each([
  "els.constructor",
  "''.constructor",
  "els.map.call",
  "(() => 1).constructor",
  "(1).constructor",
  "Number.prototype",
  "/a/.__proto__",
  "this",
  "new Object()",
  "globalThis",
  "import('node:fs')",
  "els[0].constructor.name",
  "Object.getPrototypeOf({})",
  "els.__proto__ = {}",
])("%s leads nowhere", (code) => {
  expect(() => run(code)).toThrow(
    /not (available|supported)|Unknown identifier|Cannot read|Only documented|cannot be assigned/,
  );
});

test("a script too long to parse quickly isn't parsed", () => {
  expect(() => run(";".repeat(100_001))).toThrow("100,000 characters long at most");
});

test("what a script writes stays in its own run", () => {
  const polluting = `const o = JSON.parse('{"__proto__":{"p":1}}'); const c = { ...o }; els[0].__proto__ = { q: 1 }; Math.PI = 3;
    return [o.p, c.p, els[0].q, Object.keys(c)]`;
  expect(run(polluting)).toEqual([undefined, undefined, undefined, ["__proto__"]]);
  expect(run("return Math.PI")).toBe(Math.PI);
});
