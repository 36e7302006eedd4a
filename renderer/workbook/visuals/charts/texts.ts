/** Estimates the size of texts in charts, without a layout by the browser. */
import { clamp } from "../../../../shared/index.ts";

/** The width of a digit in a label. Some letters are wider, and full-width characters take twice the width. */
const CHARACTER = 6;
const BROAD = /[A-Zmw]/;
const WIDE = /[MW\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60\uffe0-\uffe6]/;

function characterWidth(character: string): number {
  // Characters with two code units are emojis and rare Chinese characters.
  if (character.length > 1 || WIDE.test(character)) return 2 * CHARACTER - 1;
  return BROAD.test(character) ? CHARACTER + 2 : CHARACTER;
}

export function textWidth(text: string): number {
  let width = 0;
  for (const character of text) width += characterWidth(character);
  return width;
}

/** The number of characters that fit in this width. */
export function charactersIn(text: string, width: number): number {
  let [count, taken] = [0, 0];
  for (const character of text) {
    taken += characterWidth(character);
    if (taken > width) break;
    count++;
  }
  return count;
}

/** Shortens a text to this number of characters, including an ellipsis. */
export function cutText(text: string, most: number): string {
  const characters = [...text];
  return characters.length <= most ? text : `${characters.slice(0, Math.max(1, most - 1)).join("")}…`;
}

const MIN_CATEGORY = 5;
const MAX_CATEGORY = 16;

/** The number of characters for a line of a label, within the limits for labels. */
const characterBudget = (text: string, width: number) => clamp(charactersIn(text, width), MIN_CATEGORY, MAX_CATEGORY);

const DATE = /^[\d年月日时分秒./:-]*\d[\d年月日时分秒./:-]*$|^\d+[-/][a-z]{3,9}(?:[-/]\d+)?$|^[a-z]{3,9}(?:[-/]\d+)+$/i;

/** Whether a text is a date or a number, which can't be divided or shortened. */
export const isWhole = (text: string) => DATE.test(text);

/** The minimum width for a label, so that each line has room for the minimum number of characters. */
export function minCategoryWidth(text: string): number {
  const widths = Array.from(text, characterWidth);
  let [widest, width] = [0, 0];
  for (const [at, own] of widths.entries()) {
    width += own - (widths[at - MIN_CATEGORY] ?? 0);
    widest = Math.max(widest, width);
  }
  return widest;
}

/**
 * Divides a label into one or two lines. `unspacedWidth` is the width of the first line if the text has no space at
 * which it can be divided.
 */
export function splitCategory(text: string, width: number, unspacedWidth = width): string[] {
  if (isWhole(text)) return [text];
  const budget = characterBudget(text, width);
  const characters = [...text];
  if (characters.length <= budget) return text ? [text] : [];
  const space = characters.slice(0, budget + 1).lastIndexOf(" ");
  const end = space > 0 ? space : characterBudget(text, unspacedWidth);
  const first = characters.slice(0, end).join("");
  const rest = text.slice(first.length).trim();
  return [first, cutText(rest, characterBudget(rest, width))].filter(Boolean);
}
