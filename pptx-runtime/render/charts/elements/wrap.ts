import { graphemes, unbreakablePieces } from "../../text/portable.ts";

/**
 * Wraps a text at white space. Lines that are still too wide are broken between full-width characters, since Chinese
 * has no spaces. A word that is wider than the room gets a line of its own.
 */
export function wrapToWidth(text: string, maxWidth: number, measure: (text: string) => number): string[] {
  if (measure(text) <= maxWidth) return [text];
  const lines: string[] = [];
  let line = "";
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const extended = line ? `${line} ${word}` : word;
    const overflows = line !== "" && measure(extended) > maxWidth;
    if (overflows) lines.push(line);
    line = overflows ? word : extended;
  }
  return (line ? [...lines, line] : lines).flatMap((wide) => breakWideText(wide, maxWidth, measure));
}

function breakWideText(text: string, maxWidth: number, measure: (text: string) => number): string[] {
  if (measure(text) <= maxWidth) return [text];
  const lines: string[] = [];
  for (const piece of unbreakablePieces(text)) {
    const last = lines.at(-1);
    if (last !== undefined && measure(last + piece) <= maxWidth) lines[lines.length - 1] = last + piece;
    else lines.push(piece);
  }
  return lines;
}

/** The letters of a text that is written downward, one below another. */
export function stackedLetters(text: string): string[] {
  return graphemes(text).filter((letter) => letter.trim());
}

/** Shortens a text so that it fits the width together with an ellipsis. */
export function withEllipsis(text: string, maxWidth: number, measure: (text: string) => number): string {
  let kept = text;
  while (kept && measure(`${kept}…`) > maxWidth) kept = kept.slice(0, -1);
  return `${kept}…`;
}

/** Limits a text to a number of lines. If there are more, the last of these ends in an ellipsis. */
export function shortened(
  lines: readonly string[],
  most: number,
  maxWidth: number,
  measure: (text: string) => number,
): readonly string[] {
  if (lines.length <= most) return lines;
  return [...lines.slice(0, most - 1), withEllipsis(lines[most - 1] ?? "", maxWidth, measure)];
}
