import { expect, test } from "vitest";
import { asShown } from "./portable.ts";

test.each([
  ["Wingdings", "\uf0fe þ¨üû", "☑ ☑◻✓✗"],
  ["Wingdings 2", "POR£", "✓✗☑□"],
  ["Wingdings-Regular", "\uf0e0", "→"],
  ["Wingdings 3", "\uf0f0", "↓"],
  ["Webdings", "ar", "✓✕"],
  ["Marlett", "a", "✓"],
  ["ITC Zapf Dingbats", "48\xfe✂", "✔✘➾✂"],
  ["SymbolMT", "\uf061\xa0£ 5", "α\xa0≤ 5"],
  ["Arial", "PO", "PO"],
])("in the font %s, %s is displayed as %s", (font, text, seen) => {
  expect(asShown(text, font)).toBe(seen);
});

test("no character of a symbol font is read as a letter or a digit", () => {
  const codes = Array.from({ length: 0xdf }, (_, at) => String.fromCharCode(0xf021 + at)).join("");
  for (const font of ["Wingdings", "Wingdings 2", "Wingdings 3", "Webdings", "ZapfDingbats", "Marlett"])
    expect(asShown(codes, font)).not.toMatch(/[\p{L}\p{Nd}\p{Co}]/u);
});
