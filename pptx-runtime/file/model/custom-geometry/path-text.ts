/**
 * Path commands as text. The digits are written by hand: a freeform has thousands of numbers, and a string made
 * for each is slow to make and to collect.
 */
import { roundTo } from "../../../../shared/index.ts";
import type { PathCommand } from "./path-commands.ts";

const DECIMALS = 5;
const SCALE = 10 ** DECIMALS;
/** Room for the longest number, with its sign and the space before it. */
const NUMBER_SIZE = 24;

const SPACE = 0x20;
const POINT = 0x2e;
const ZERO = 0x30;

/** "M 0 0.5 L 1 1 Z": every coordinate is a fraction of the width or the height. */
export function pathText(commands: readonly PathCommand[], width: number, height: number): string {
  const size = commands.reduce((sum, { points }) => sum + 2 + points.length * 2 * NUMBER_SIZE, 0);
  const text = Buffer.allocUnsafe(size);
  let at = 0;
  for (const { letter, points } of commands) {
    text[at++] = SPACE;
    text[at++] = letter.charCodeAt(0);
    for (const { x, y } of points) {
      at = writeFraction(text, at, x / width);
      at = writeFraction(text, at, y / height);
    }
  }
  return text.toString("latin1", 1, at);
}

/** Writes a space and the rounded number, and tells where they end. */
function writeFraction(text: Buffer, start: number, fraction: number): number {
  if (!(fraction >= 0 && fraction <= 1)) return start + text.write(` ${drawable(fraction)}`, start, "latin1");
  const units = Math.floor(fraction * SCALE + 0.5);
  let at = start;
  text[at++] = SPACE;
  text[at++] = ZERO + Math.floor(units / SCALE);
  let rest = units % SCALE;
  if (rest > 0) text[at++] = POINT;
  for (; rest > 0; rest = (rest * 10) % SCALE) text[at++] = ZERO + Math.floor((rest * 10) / SCALE);
  return at;
}

/** Formulas can overflow; a path string holds only numbers that can be drawn. */
function drawable(fraction: number): number {
  const value = roundTo(fraction, DECIMALS);
  return Math.abs(value) < 1e21 ? value : 0;
}
