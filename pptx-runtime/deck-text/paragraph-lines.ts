/** Converts the paragraphs of a text to lines, including their numbers and the formats that change their meaning. */

import { loweredText, raisedText } from "../../ooxml/index.ts";
import { asShown } from "../../ooxml/symbols/portable.ts";
import type { ParagraphModel, RunModel, TextBodyModel } from "../file/index.ts";
import { applyCap, isBlank, paragraphLabels } from "../render/index.ts";

/** Matches the bullets that say whether something is done or chosen. Others are only decoration. */
const TICK = /^[✓✔✗✘✕✖☑☒☐◻□]$/;

export function paragraphLines({ paragraphs }: Pick<TextBodyModel, "paragraphs">): string[] {
  const labels = paragraphLabels(paragraphs);
  return paragraphs.flatMap((paragraph, at) => {
    const text = paragraphText(paragraph);
    if (isBlank(text)) return [];
    const indent = "  ".repeat(paragraph.level ?? 0);
    const label = labels[at] ?? tickOf(paragraph);
    return `${indent}${label ? `${label} ` : ""}${text.trim().replace(/\s*\n\s*/g, `\n${indent}`)}`;
  });
}

function tickOf({ bullet }: ParagraphModel): string | undefined {
  if (bullet?.type !== "char") return undefined;
  const mark = asShown(bullet.char ?? "", bullet.font || bullet.inherited?.font);
  return TICK.test(mark) ? mark : undefined;
}

/**
 * The text of a paragraph. Adjacent runs with the same format are joined, since editors often split a word or a number.
 */
function paragraphText({ runs }: ParagraphModel): string {
  const pieces: { text: string; readonly run: RunModel }[] = [];
  for (const run of runs) {
    const last = pieces.at(-1);
    const text = applyCap(asShown(asShown(run.text, run.fontFamily), run.latinFamily), run.cap);
    if (last && run.text !== "\n" && last.run.strike === run.strike && last.run.baseline === run.baseline)
      last.text += text;
    else pieces.push({ text, run });
  }
  return pieces.map(({ text, run }) => marked(text, run)).join("");
}

/** Marks text whose format matters: 10⁶ is not 106, and a crossed-out price isn't valid. */
function marked(text: string, { strike, baseline = 0 }: RunModel): string {
  const placed = baseline === 0 ? text : (baseline > 0 ? raisedText : loweredText)(text);
  return strike && !isBlank(text) ? `~~${placed}~~` : placed;
}
