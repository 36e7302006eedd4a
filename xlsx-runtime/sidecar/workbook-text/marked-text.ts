import { loweredText, raisedText, struckText } from "../../../ooxml/index.ts";
import type { RichRun } from "../../../shared/workbook/index.ts";
import type { SeenCell } from "../seen-cells.ts";

/**
 * The text of a cell, with marks for formats that change its meaning: 10⁶ is not 106, and a struck-out price is no
 * longer valid.
 */
export function markedText({ text, rich, isStruck }: SeenCell): string {
  if (!rich) return isStruck ? struckText(text) : text;
  const pieces: RichRun[] = [];
  for (const run of rich) {
    const last = pieces.at(-1);
    const isAlike = last?.strikethrough === run.strikethrough && last.vertAlign === run.vertAlign;
    if (last && isAlike) pieces[pieces.length - 1] = { ...last, text: last.text + run.text };
    else pieces.push(run);
  }
  return pieces.map((piece) => (piece.strikethrough ? struckText(placed(piece)) : placed(piece))).join("");
}

function placed({ text, vertAlign }: RichRun): string {
  if (!vertAlign) return text;
  return vertAlign === "superscript" ? raisedText(text) : loweredText(text);
}
