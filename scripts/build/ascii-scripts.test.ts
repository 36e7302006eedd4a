import { expect, test } from "vitest";
import { toAscii } from "./ascii-scripts.ts";

test.each([
  ['"中文 é"', "中文 é"],
  ["`第1页 😀`", "第1页 😀"],
  // One letter is escaped unnecessarily, and the other one follows an escaped backslash.
  [String.raw`"\é\\中"`, "é\\中"],
  [String.raw`"［中］".replace(/[\［\］]/g, "")`, "中"],
  ['"😀a".match(/^[😀-😂]/u)[0]', "😀"],
])("%s means the same", (code, expected) => {
  const written = toAscii(code);
  expect(written).toMatch(/^[ -~]*$/);
  // biome-ignore lint/security/noGlobalEval: only a run tells what it means.
  expect(globalThis.eval(written)).toBe(expected);
});
