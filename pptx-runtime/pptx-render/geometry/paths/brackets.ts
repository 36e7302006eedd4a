import type { PresetFrame } from "../preset-frame.ts";
import { type PathPresets, pen } from "./preset.ts";

function bracketRadius({ ss, vc, frac }: PresetFrame): number {
  return Math.min(vc, ss * frac("adj", 8333));
}

/** The vertical radius of a brace's four bends, and the height of its point. */
function brace({ h, ss, frac }: PresetFrame) {
  return { r: Math.min(h / 4, ss * frac("adj1", 8333)), point: h * frac("adj2", 50000) };
}

// biome-ignore format: a line for each stretch of the outline
export const BRACKET_PATHS: PathPresets = {
  leftBracket(frame) {
    const { w, h } = frame;
    const r = bracketRadius(frame);
    return { strokePath: pen().arc(w, r, w, r, 270, -90, "M").L(0, h - r).arc(w, h - r, w, r, 180, -90) };
  },
  rightBracket(frame) {
    const { w, h } = frame;
    const r = bracketRadius(frame);
    return { strokePath: pen().arc(0, r, w, r, 270, 90, "M").L(w, h - r).arc(0, h - r, w, r, 0, 90) };
  },
  leftBrace(frame) {
    const { w, h, hc } = frame;
    const { r, point } = brace(frame);
    return {
      strokePath: pen()
        .arc(w, r, hc, r, 270, -90, "M")
        .L(hc, point - r).arc(0, point - r, hc, r, 0, 90).arc(0, point + r, hc, r, 270, 90)
        .L(hc, h - r).arc(w, h - r, hc, r, 180, -90),
    };
  },
  rightBrace(frame) {
    const { w, h, hc } = frame;
    const { r, point } = brace(frame);
    return {
      strokePath: pen()
        .arc(0, r, hc, r, 270, 90, "M")
        .L(hc, point - r).arc(w, point - r, hc, r, 180, -90).arc(w, point + r, hc, r, 270, -90)
        .L(hc, h - r).arc(0, h - r, hc, r, 0, 90),
    };
  },
};
