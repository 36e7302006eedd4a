import type { PathB } from "../path-builder.ts";
import type { PresetFrame } from "../preset-frame.ts";
import { type Drawing, type PathPresets, pen } from "./preset.ts";

function bracketRadius({ ss, vc, frac }: PresetFrame): number {
  return Math.min(vc, ss * frac("adj", 8333));
}

/** The vertical radius of a brace's four bends, and the height of its point. */
function brace({ h, ss, frac }: PresetFrame) {
  return { r: Math.min(h / 4, ss * frac("adj1", 8333)), point: h * frac("adj2", 50000) };
}

/**
 * Two outlined sides with a fill between them. `side` draws the left one upward, and the right one is its rotation by
 * 180°.
 */
function pair({ w, h }: PresetFrame, side: (path: PathB, move: "M" | "L") => PathB): Drawing {
  const right = (move: "M" | "L") =>
    side(
      pen((x, y) => [w - x, h - y]),
      move,
    );
  return { fillPath: side(pen(), "M").include(right("L")).Z(), strokePath: side(pen(), "M").include(right("M")) };
}

/** A drawing with one outlined side, and a fill up to its ends. */
function single(side: () => PathB): Drawing {
  return { fillPath: side().Z(), strokePath: side() };
}

// biome-ignore format: a line for each stretch of the outline
export const BRACKET_PATHS: PathPresets = {
  leftBracket(frame) {
    const { w, h } = frame;
    const r = bracketRadius(frame);
    return single(() => pen().arc(w, r, w, r, 270, -90, "M").L(0, h - r).arc(w, h - r, w, r, 180, -90));
  },
  rightBracket(frame) {
    const { w, h } = frame;
    const r = bracketRadius(frame);
    return single(() => pen().arc(0, r, w, r, 270, 90, "M").L(w, h - r).arc(0, h - r, w, r, 0, 90));
  },
  bracketPair(frame) {
    const r = frame.ss * frame.pin("adj", 16667, 0.5);
    return pair(frame, (side, move) => side.arc(r, frame.h - r, r, r, 90, 90, move).arc(r, r, r, r, 180, 90, "L"));
  },
  bracePair(frame) {
    const { h, ss, vc, pin } = frame;
    const r = ss * pin("adj", 8333, 0.25);
    return pair(frame, (side, move) => side
      .arc(2 * r, h - r, r, r, 90, 90, move)
      .arc(0, vc + r, r, r, 0, -90, "L").arc(0, vc - r, r, r, 90, -90)
      .arc(2 * r, r, r, r, 180, 90, "L"));
  },
  leftBrace(frame) {
    const { w, h, hc } = frame;
    const { r, point } = brace(frame);
    return single(() => pen()
        .arc(w, r, hc, r, 270, -90, "M")
        .L(hc, point - r).arc(0, point - r, hc, r, 0, 90).arc(0, point + r, hc, r, 270, 90)
        .L(hc, h - r).arc(w, h - r, hc, r, 180, -90));
  },
  rightBrace(frame) {
    const { w, h, hc } = frame;
    const { r, point } = brace(frame);
    return single(() => pen()
        .arc(0, r, hc, r, 270, 90, "M")
        .L(hc, point - r).arc(w, point - r, hc, r, 180, -90).arc(w, point + r, hc, r, 270, -90)
        .L(hc, h - r).arc(0, h - r, hc, r, 0, 90));
  },
};
