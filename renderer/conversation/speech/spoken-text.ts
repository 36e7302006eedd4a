/** Extracts the text to read aloud from a message, without its markup. */
import { plainMessageText } from "../../rich-content/index.ts";

const SIGNS: readonly (readonly [RegExp, string])[] = [
  // A code block is left out even before its end has arrived.
  [/^\s*(```|~~~)[\s\S]*?(^\s*\1.*$|$(?![\s\S]))/gm, "\n"],
  [/\$\$[\s\S]*?(\$\$|$(?![\s\S]))/g, "\n"],
  [/\[\[[\w-]+:([^\]]*)\]\]/g, "$1"],
  [/!\[[^\]]*\]\([^)]*\)/g, ""],
  [/\[([^\]]*)\]\([^)]*\)/g, "$1"],
  [/<[^>\n]+>/g, ""],
  [/https?:\/\/[^\s，。；、）)]+/g, ""],
  [/^[ \t|:-]*-{3,}[ \t|:-]*$/gm, ""],
  [/^[ \t]*(#{1,6}|>|[-*+]|\d+[.)])[ \t]+/gm, ""],
  [/^[ \t]*\||\|[ \t]*$/gm, ""],
  [/[ \t]*\|[ \t]*/g, "，"],
  [/(\*\*|__|~~|`|\*)/g, ""],
];

const sentences = new Intl.Segmenter("zh", { granularity: "sentence" });
const ENDED_RE = /[。！？!?…\n]["”’」）)]*\s*$|\.\s+$/;

/** Splits a message into sentences. While it is incomplete, the last sentence is held back until it has ended. */
export function spokenSentences(content: string, isComplete: boolean): string[] {
  const text = SIGNS.reduce((rest, [sign, instead]) => rest.replace(sign, instead), plainMessageText(content));
  const all = [...sentences.segment(text)].map(({ segment }) => segment);
  if (!isComplete && !ENDED_RE.test(all.at(-1) ?? "")) all.pop();
  return all.filter((sentence) => /[\p{L}\p{N}]/u.test(sentence));
}
