/**
 * Removes bullets and numbers that models type because they see them on the page. A paragraph with a bullet of its own
 * would show two.
 */
import { compact } from "../../../../shared/index.ts";
import type { ParagraphModel } from "../../../file/index.ts";
import type { OpRecord } from "../../../ops/index.ts";
import type { FittingText } from "./fitting-texts.ts";

const TYPED = {
  char: /^\s*[•·▪●◦–—*-]\s+/,
  number: /^\s*\(?\d{1,2}[.)、．](?!\d)\s*/,
};

export function typedBulletOps({ element, before, groups }: FittingText, slideIndex: number): OpRecord[] {
  const { paragraphs = [] } = element.text ?? {};
  const known = new Set(before?.text?.paragraphs.map(textOf));
  const isDoubled = (paragraph: ParagraphModel) => bulletLength(paragraph) > 0 && !known.has(textOf(paragraph));
  const levels = paragraphs.every(isDoubled) ? typedLevels(paragraphs) : undefined;
  const hasFields = paragraphs.some(({ runs }) => runs.some(({ field }) => field));
  if (hasFields || groups.length > 1 || !paragraphs.some(isDoubled)) return [];
  return [
    {
      op: "setText",
      target: { slide: slideIndex, el: element.id },
      ...compact({ group: groups[0]?.id }),
      paragraphs: paragraphs.map((paragraph, srcPara) => {
        const typed = isDoubled(paragraph) ? bulletLength(paragraph) : 0;
        const level = levels?.[srcPara] ?? levelOf(paragraph);
        if (level !== levelOf(paragraph)) {
          // The format of a level, with its bullet, font size and indent, is often specified in its paragraphs.
          const like = paragraphs.findIndex((other) => levelOf(other) === level);
          const runs = paragraph.runs.map(({ text, bold }, at) =>
            compact({ text: at === 0 ? text.slice(typed) : text, bold }),
          );
          return like < 0 ? { srcPara, level, runs } : { srcPara: like, runs };
        }
        const runs = paragraph.runs.map(({ text }, srcRun) => ({
          text: srcRun === 0 ? text.slice(typed) : text,
          srcRun,
        }));
        return { srcPara, runs };
      }),
    },
  ];
}

/** The levels of typed bullets by their indent. Undefined where all have the same, which tells nothing. */
function typedLevels(paragraphs: readonly ParagraphModel[]): number[] | undefined {
  const indents = paragraphs.map(
    ({ runs }) => /^\s*/.exec(runs[0]?.text ?? "")?.[0].replaceAll("\t", "  ").length ?? 0,
  );
  const steps = [...new Set(indents)].sort((a, b) => a - b);
  return steps.length > 1 ? indents.map((indent) => steps.indexOf(indent)) : undefined;
}

function levelOf({ level = 0 }: ParagraphModel): number {
  return level;
}

function bulletLength({ bullet, runs }: ParagraphModel): number {
  if (!bullet || bullet.type === "none") return 0;
  return TYPED[bullet.type].exec(runs[0]?.text ?? "")?.[0].length ?? 0;
}

function textOf({ runs }: ParagraphModel): string {
  return runs.map(({ text }) => text).join("");
}
