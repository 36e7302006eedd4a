/** Whoever thinks of another page size sends texts that are lost beside those of the deck. */
import { groupBy, isRecord, maxOf, minOf } from "../../../shared/index.ts";
import { tally } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
import { heightOf, largestFit, type TextLine } from "../designed/type-fit.ts";
import { boxOf, runsOf } from "./sent-texts.ts";

/** Text of at least this share of the largest size stays as it was sent. */
const NEARLY = 0.9;
/** Type this much larger than the wanted is a figure or a heading, and large enough. */
const LARGE = 1.8;
/** Text that grows for the sake of its frame fills no more of that. */
const AIRY = 0.6;
/** What begins further down, in shares of the page, is a source or a note. */
const NOTES = 0.8;
/** What texts have by themselves, in points. */
const USUAL = { size: 18, inset: 7.2 };
const STEPS = 8;

interface TextSizes {
  /** Smaller text is too small. */
  readonly leastPx: number;
  /** What it may grow to in frames that it would leave half empty. */
  readonly mostPx: number;
}

/** Texts in frames of one size grow together, their headings with them, and only as far as the frames hold them. */
export function inDeckSizes(
  ops: readonly OpRecord[],
  { leastPx, mostPx }: TextSizes,
  { scale, heightPx }: RenderSlide,
): ReadonlyMap<OpRecord, OpRecord> {
  const usualPx = ptToPx(USUAL.size, scale);
  const sizeOf = (run: Record<string, unknown>) => Number(run.fontSize) || usualPx;
  const texts = ops.flatMap((op) => {
    const box = op.op === "addElement" ? boxOf(op) : undefined;
    const paragraphs = Array.isArray(op.paragraphs) ? op.paragraphs.filter(isRecord) : [];
    const isText = paragraphs.flatMap(runsOf).some(({ text }) => String(text ?? "").trim());
    return box && isText && box.y < NOTES * heightPx ? [{ op, box, paragraphs }] : [];
  });
  const runs = texts.flatMap(({ paragraphs }) => paragraphs.flatMap(runsOf));
  const [[main] = [mostPx]] = tally(runs.map((run) => [sizeOf(run), String(run.text ?? "").length]));
  if (main >= NEARLY * mostPx) return new Map();

  const grown = (size: number, by: number) => (size >= LARGE * leastPx ? size : size * by);
  const most = mostPx / main;
  const factors = Array.from({ length: STEPS }, (_, step) => most - ((most - 1) * (step + 1)) / STEPS);
  const inset = ptToPx(USUAL.inset, scale);
  const growthOf = ({ box, paragraphs }: (typeof texts)[number]) =>
    largestFit([most, ...factors], (by) => {
      const lines = paragraphs.map((paragraph) => lineOf(paragraph, (run) => grown(sizeOf(run), by)));
      const share = by * main > leastPx ? AIRY : 1;
      return heightOf(lines, Math.max(1, box.w - 2 * inset)) <= share * (box.h - inset);
    });
  const peers = groupBy(texts, ({ box: { w, h } }) => `${Math.round(w)} ${Math.round(h)}`);
  return new Map(
    [...peers.values()].flatMap((group) => {
      const by = minOf(group.map(growthOf), most);
      const resized = (run: Record<string, unknown>) => ({ ...run, fontSize: Math.round(grown(sizeOf(run), by)) });
      const inSize = (paragraph: Record<string, unknown>) => ({ ...paragraph, runs: runsOf(paragraph).map(resized) });
      return by <= 1 ? [] : group.map(({ op, paragraphs }) => [op, { ...op, paragraphs: paragraphs.map(inSize) }]);
    }),
  );
}

/** How high a frame must be for its text, with room around that. */
export function frameHeight({ paragraphs }: OpRecord, width: number, { scale }: RenderSlide, padding: number): number {
  const lines = (Array.isArray(paragraphs) ? paragraphs : []).map((paragraph) =>
    lineOf(isRecord(paragraph) ? paragraph : {}, (run) => Number(run.fontSize) || ptToPx(USUAL.size, scale)),
  );
  return heightOf(lines, Math.max(1, width - 2 * padding)) + 2 * padding;
}

function lineOf(paragraph: Record<string, unknown>, sizeOf: (run: Record<string, unknown>) => number): TextLine {
  const runs = runsOf(paragraph);
  return {
    text: runs.map(({ text }) => String(text ?? "")).join(""),
    size: maxOf(runs.map(sizeOf), 0),
    isBold: runs.some(({ bold }) => bold === true),
    spacing: Number(paragraph.lineSpacingPct ?? paragraph.lineHeight) || 100,
  };
}
