/**
 * Scales pages down that an agent has laid out for a larger canvas than the deck's. Otherwise, they would exceed the
 * page.
 */
import { isRecord, mapValues } from "../../../shared/index.ts";
import { bottomOf, rightOf } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { boxesOf, runsOf, textOf } from "./sent-texts.ts";

/** In px: the canvas widths for which pages are usually laid out. */
const USUAL_WIDTHS = [960, 1280, 1600, 1920];
/** The position beyond which an element must end to have been laid out for a larger canvas, relative to the page. */
const OUTSIDE = 1.1;
const DATA_OPS = ["addChart", "addTable"];

/** The ops in pixels of this page, scaled down if they were sent for a larger one. */
export function inPageSize(ops: readonly OpRecord[], { widthPx, heightPx }: RenderSlide) {
  const boxes = boxesOf(ops).map(([op, box]) => ({ op, right: rightOf(box), bottom: bottomOf(box) }));
  const isOutside = boxes.some(
    ({ op, right, bottom }) =>
      (textOf(op.paragraphs).trim() || DATA_OPS.includes(op.op)) &&
      (right > OUTSIDE * widthPx || bottom > OUTSIDE * heightPx),
  );
  const meant = USUAL_WIDTHS.find(
    (width) =>
      width > widthPx && boxes.every(({ right, bottom }) => right <= width && bottom <= (width / widthPx) * heightPx),
  );
  if (!isOutside || !meant) return { ops, notices: [] };
  const notice = `This canvas is ${widthPx} px wide. What you had laid out for ${meant} px was scaled to it, its type too.`;
  return { ops: ops.map((op) => scaled(op, widthPx / meant)), notices: [notice] };
}

function scaled(op: OpRecord, by: number): OpRecord {
  const times = (length: unknown) => (Number.isFinite(Number(length)) ? by * Number(length) : length);
  const lengths = Object.fromEntries(
    ["colWidths", "rowHeights"].flatMap((key) => {
      const sent = op[key];
      return Array.isArray(sent) ? [[key, sent.map(times)]] : [];
    }),
  );
  const inSize = (run: Record<string, unknown>) =>
    run.fontSize === undefined ? run : { ...run, fontSize: times(run.fontSize) };
  return {
    ...op,
    ...lengths,
    ...(isRecord(op.offset) && { offset: mapValues(op.offset, times) }),
    ...(Array.isArray(op.paragraphs) && {
      paragraphs: op.paragraphs.map((paragraph) =>
        isRecord(paragraph) && Array.isArray(paragraph.runs)
          ? { ...paragraph, runs: runsOf(paragraph).map(inSize) }
          : paragraph,
      ),
    }),
  };
}
