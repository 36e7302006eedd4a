/**
 * Removes bullets and numbers that models type because they see them on the page. A paragraph with a bullet of its own
 * would show two. Where typed numbers count bulleted points, the points are numbered instead.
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
  const counted = new Set(before?.text?.paragraphs.some(typedNumber) ? [] : countedPoints(paragraphs));
  const bulletLength = (paragraph: ParagraphModel) => typedLength(paragraph, counted.has(paragraph));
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
        return { srcPara, runs, ...(counted.has(paragraph) && { bullet: "number" }) };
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

function typedLength({ bullet, runs }: ParagraphModel, isCounted: boolean): number {
  if (!bullet || bullet.type === "none") return 0;
  return TYPED[isCounted ? "number" : bullet.type].exec(runs[0]?.text ?? "")?.[0].length ?? 0;
}

/** The main points of a list with bullets, if they were sent with the numbers from 1 on. */
function countedPoints(paragraphs: readonly ParagraphModel[]): ParagraphModel[] {
  const points = paragraphs.filter((paragraph) => levelOf(paragraph) === 0 && textOf(paragraph).trim());
  const isCounted = points.every((point, at) => point.bullet?.type === "char" && typedNumber(point) === at + 1);
  return points.length > 1 && isCounted ? points : [];
}

function typedNumber(paragraph: ParagraphModel): number {
  return Number.parseInt(TYPED.number.exec(textOf(paragraph))?.[0].replace(/^\s*\(?/, "") ?? "0", 10);
}

function textOf({ runs }: ParagraphModel): string {
  return runs.map(({ text }) => text).join("");
}
