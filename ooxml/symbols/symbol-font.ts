/** Converts text in the font Symbol, which has its own encoding, to the displayed Unicode characters. */

/** The beginning of the private-use area in which characters of symbol fonts are also stored. */
export const SYMBOL_AREA_START = 0xf000;

/** Ranges of the encoding: the first code, and the characters from there on. */
const SYMBOL_STRETCHES: readonly (readonly [number, string])[] = [
  [0x22, "∀"],
  [0x24, "∃"],
  [0x27, "∋"],
  [0x2a, "∗"],
  [0x2d, "−"],
  [0x40, "≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ"],
  [0x5c, "∴"],
  [0x5e, "⊥"],
  [0x60, "‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ"],
  [0x7e, "∼"],
  [0xa1, "ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…"],
  [0xbf, "↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊\u2329"],
  [0xe5, "∑"],
  [0xf1, "\u232a∫"],
];

const SYMBOL_TO_UNICODE = new Map(
  SYMBOL_STRETCHES.flatMap(([first, chars]) => [...chars].map((char, index) => [first + index, char])),
);

export function symbolRunText(text: string): string {
  return Array.from(text, (char) => {
    const unit = char.charCodeAt(0);
    const code = unit >= SYMBOL_AREA_START && unit <= SYMBOL_AREA_START + 0xff ? unit - SYMBOL_AREA_START : unit;
    return SYMBOL_TO_UNICODE.get(code) ?? (code >= 0x20 && code <= 0x7f ? String.fromCharCode(code) : char);
  }).join("");
}
