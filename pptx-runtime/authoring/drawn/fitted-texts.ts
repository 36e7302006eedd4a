/** Gives texts that agents draw sizes that fit their frames. Texts that can be read stay as they were sent. */
import { presetTextMargins } from "../../../ooxml/drawing/portable.ts";
import { groupBy, isRecord, maxOf, minOf, sumOf } from "../../../shared/index.ts";
import { bottomOf, rightOf, tally } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
import { breaksWords, heightOf, largestFit, type TextLine, widthOf } from "../designed/type-fit.ts";
import { pointOf } from "./card-shape.ts";
import { boxesOf, boxOf, paragraphsOf, runsOf, textOf } from "./sent-texts.ts";

/** The defaults of a text box, in points. */
const USUAL = { size: 18, inset: 7.2 };
/** The factors to try, from the largest to the smallest, until the text fits its frame. */
const SMALLER = [0.9, 0.8, 0.7, 0.6, 0.5];
const LARGER = [1.8, 1.6, 1.4, 1.2, 1.1];
/** The upper edge of the area for sources and notes, relative to the page's height. */
const NOTES = 0.8;
const TALL = /[^\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Script=Common}]/u;
/** The line height of Latin letters, relative to that of the highest fonts in use. */
const LATIN_HEIGHT = 0.88;
/** Matches a number with its unit, such as "¥1,280 万元" or "4.2 million". */
const FIGURE = /^[^\p{L}\p{N}]*\p{N}[\p{N}\p{P}\p{S}\s]*(?:[\p{Script=Han}\s]{1,6}|\p{Script=Latin}+)?[^\p{L}\p{N}]*$/u;

interface TextSizes {
  /** The size of text without a size of its own. */
  readonly usualPx: number;
  /** The smallest size that can be read. */
  readonly minPx: number;
  /** The lowest position of content on the page. */
  readonly bottom: number;
}

interface SentText {
  readonly sent: OpRecord;
  /** The op with figures that fit on a line. */
  readonly op: OpRecord;
  readonly width: number;
  readonly height: number;
}

/** Returns every text op in its new size. Texts in frames of the same size change by the same factor. */
export function fittedTexts(drawn: readonly OpRecord[], sizes: TextSizes, page: RenderSlide) {
  const texts = boxesOf(drawn).flatMap(([op, box]): SentText[] => {
    const isText = op.op === "addElement" && textOf(op.paragraphs).trim() !== "" && box.y < NOTES * page.heightPx;
    if (!isText) return [];
    const kind = String(op.kind);
    const { l, t, r, b } = presetTextMargins(kind, box, pointOf(kind, box)) ?? { l: 0, t: 0, r: 0, b: 0 };
    return [{ sent: op, op, width: box.w - l - r, height: heightFor(op, box, drawn, sizes.bottom) - t - b }];
  });
  const peers = [
    ...groupBy(texts, ({ op, width }) => `${Math.round(width)} ${Math.round(boxOf(op)?.h ?? 0)}`).values(),
  ].map((group) => withWholeFigures(group, page));
  const holds = (group: readonly SentText[], by: number, usualPx: number) =>
    group.every(({ op, width, height }) => isHeld(scaled(op, by, usualPx), { width, height }, page));
  const open = peers.map((group) => ({
    group,
    usualPx: largestFit([sizes.usualPx, ...SMALLER.map((share) => share * sizes.usualPx)], (px) => holds(group, 1, px)),
  }));
  const [[mainPx] = [sizes.usualPx]] = tally(
    peers
      .flat()
      .flatMap(({ op }) => allRuns(op).map((run) => [Number(run.fontSize) || sizes.usualPx, lengthOf(run)] as const)),
  );
  // All texts grow by the same factor, so that those that were sent larger than the others remain larger.
  const wanted = Math.min(LARGER[0] ?? 1, sizes.minPx / mainPx);
  const growth =
    wanted > 1
      ? largestFit([wanted, ...LARGER.filter((by) => by < wanted), 1], (by) =>
          open.every(({ group, usualPx }) => holds(group, by, usualPx) || !holds(group, 1, usualPx)),
        )
      : 1;
  let hasShrunk = peers.flat().some(({ sent, op }) => sent !== op);
  const sized = new Map<OpRecord, OpRecord>();
  for (const { group, usualPx } of open) {
    const by = largestFit([growth, ...SMALLER], (each) => holds(group, each, usualPx));
    const fits = by >= 1 || holds(group, by, usualPx);
    hasShrunk ||= by < 1 && fits && group.some(({ op }) => allRuns(op).some(({ fontSize }) => fontSize));
    for (const { sent, op, height } of group)
      sized.set(sent, inTallerFrame(scaled(op, fits ? by : 1, usualPx), height, page));
  }
  const notices = [
    ...(growth > 1 ? ["Texts that were too small to read were enlarged."] : []),
    ...(hasShrunk ? ["Texts were made smaller, since their frames could not hold them."] : []),
  ];
  return { sized, notices };
}

/** Tells whether a text is nothing but a number with its unit. */
export function isFigure(text: string): boolean {
  return FIGURE.test(text);
}

/**
 * Makes the large figures in frames of the same size smaller together, until each is on one line with its unit. The text
 * beside them keeps its size.
 */
function withWholeFigures(group: readonly SentText[], page: RenderSlide): readonly SentText[] {
  const shares = group.flatMap(({ op, width }) =>
    paragraphsOf(op)
      .filter((paragraph) => isFigure(textOf([paragraph])))
      .map((paragraph) => {
        const widths = runsOf(paragraph).map((run) =>
          widthOf(String(run.text ?? ""), Number(run.fontSize) || 0, run.bold === true),
        );
        return (width - 2 * insetOf(op, page)) / Math.max(1, sumOf(widths));
      }),
  );
  const by = minOf(shares, 1);
  if (by >= 1 || by < (SMALLER.at(-1) ?? 0)) return group;
  const smaller = (run: Record<string, unknown>) =>
    run.fontSize ? { ...run, fontSize: Math.floor(by * Number(run.fontSize)) } : run;
  return group.map((text) => {
    const paragraphs = paragraphsOf(text.op).map((paragraph) =>
      isFigure(textOf([paragraph])) ? { ...paragraph, runs: runsOf(paragraph).map(smaller) } : paragraph,
    );
    return { ...text, op: { ...text.op, paragraphs } };
  });
}

/**
 * The height that a text may take up. A plain text box has no visible end, so it may reach down to the next element.
 */
function heightFor(op: OpRecord, box: PxRect, drawn: readonly OpRecord[], bottom: number): number {
  if (op.kind !== "textbox" || op.fill || op.stroke) return box.h;
  const below = boxesOf(drawn).flatMap(([other, { x, y, w, h }]) => {
    if (other === op || x >= rightOf(box) || x + w <= box.x) return [];
    // A shape behind the text limits its height as well.
    const holdsIt = y <= box.y && y + h >= bottomOf(box) - 1;
    return holdsIt ? [y + h] : y > box.y ? [y] : [];
  });
  return Math.max(box.h, minOf([...below, bottom], Number.POSITIVE_INFINITY) - box.y);
}

function isHeld(op: OpRecord, { width, height }: Pick<SentText, "width" | "height">, page: RenderSlide): boolean {
  const inset = insetOf(op, page);
  const lines = linesOf(op);
  const room = Math.max(1, width - 2 * inset);
  // A single line fits a frame of its own height, without padding.
  return !breaksWords(lines, room) && heightIn(lines, room) + (lines.length > 1 ? 2 * inset : 0) <= height;
}

/** The distance between a frame and its text in pixels. */
export function insetOf({ bodyPr }: OpRecord, page: RenderSlide): number {
  const { l } = isRecord(bodyPr) && isRecord(bodyPr.insets) ? bodyPr.insets : {};
  return typeof l === "number" ? l : ptToPx(USUAL.inset, page.scale);
}

function scaled(op: OpRecord, by: number, usualPx: number): OpRecord {
  const inSize = (run: Record<string, unknown>) => ({
    ...run,
    fontSize: by === 1 && run.fontSize ? run.fontSize : Math.round(by * (Number(run.fontSize) || usualPx)),
  });
  return { ...op, paragraphs: paragraphsOf(op).map((each) => ({ ...each, runs: runsOf(each).map(inSize) })) };
}

/** Makes a plain text box as high as its text. If it was lower, the text would seem to belong to the element below. */
function inTallerFrame(op: OpRecord, room: number, page: RenderSlide): OpRecord {
  const { w, h } = boxOf(op) ?? { w: 0, h: 0 };
  const needed = Math.ceil(frameHeight(op, w, insetOf(op, page)));
  const isLow = op.kind === "textbox" && needed > h && needed <= room;
  return isLow ? { ...op, offset: { ...(isRecord(op.offset) && op.offset), cy: needed } } : op;
}

function allRuns({ paragraphs }: OpRecord): Record<string, unknown>[] {
  return Array.isArray(paragraphs) ? paragraphs.flatMap(runsOf) : [];
}

const lengthOf = ({ text }: Record<string, unknown>) => String(text ?? "").length;

/** The height that a frame needs for its text and the padding around it. */
export function frameHeight(op: OpRecord, width: number, padding: number): number {
  return heightIn(linesOf(op), Math.max(1, width - 2 * padding)) + 2 * padding;
}

function heightIn(lines: readonly TextLine[], width: number): number {
  return heightOf(lines, width) * (lines.some(({ text }) => TALL.test(text)) ? 1 : LATIN_HEIGHT);
}

function linesOf(op: OpRecord): TextLine[] {
  return paragraphsOf(op).map((paragraph) => {
    const runs = runsOf(paragraph);
    return {
      text: runs.map(({ text }) => String(text ?? "")).join(""),
      size: maxOf(
        runs.map(({ fontSize }) => Number(fontSize) || 0),
        0,
      ),
      isBold: runs.some(({ bold }) => bold === true),
      spacing: Number(paragraph.lineSpacingPct ?? paragraph.lineHeight) || 100,
    };
  });
}
