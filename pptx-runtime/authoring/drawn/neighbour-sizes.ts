/** Gives lists and running text that agents add to a page the text sizes of those that the page has. */
import { areaOf, bestBy, collectNodeInfos, hasText, layoutOf, nodeIndex } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
import { frameHeight, insetOf } from "./fitted-texts.ts";
import { boxOf, paragraphsOf, runsOf, withRunLooks } from "./sent-texts.ts";

/** The size of a text box's text without a size of its own. */
const USUAL_PT = 18;

/** The text keeps the usual size if it was sent with one, or if it wouldn't fit its frame. */
export function inNeighboursSize(op: OpRecord, page: RenderSlide): OpRecord {
  const [box, paragraphs] = [boxOf(op), paragraphsOf(op)];
  const isOpen =
    op.op === "addElement" && op.kind === "textbox" && !paragraphs.flatMap(runsOf).some((run) => run.fontSize);
  if (!box || !isOpen || paragraphs.length < 2) return op;
  const nodes = nodeIndex(page);
  const texts = collectNodeInfos(page).flatMap((info) => {
    const lines = layoutOf(nodes.get(info.id))?.lines ?? [];
    const isText = hasText(info) && !info.fill && !info.locked && lines.filter(({ paraStart }) => paraStart).length > 1;
    return isText ? [{ info, lines }] : [];
  });
  const main = bestBy(texts, ({ info }) => areaOf(info));
  if (!main) return op;
  const sizeOf = (level: number) => {
    const line = main.lines.findLast(
      (each) => (each.level ?? 0) <= level && each.runs.some(({ isBullet }) => !isBullet),
    );
    return line?.runs.find(({ isBullet }) => !isBullet)?.fontSizePx;
  };
  const sized = {
    ...op,
    paragraphs: paragraphs.map((paragraph) => {
      const fontSize = sizeOf(Number(paragraph.level ?? 0));
      return fontSize ? { ...paragraph, runs: runsOf(paragraph).map((run) => ({ fontSize, ...run })) } : paragraph;
    }),
  };
  return frameHeight(sized, box.w, insetOf(sized, page)) <= box.h ? sized : op;
}

/** The height of a new text box of this width, whose text may get any height. */
export function textHeight(op: OpRecord, width: number, page: RenderSlide): number {
  const offset = { x: 0, y: 0, cx: width, cy: Number.MAX_SAFE_INTEGER };
  const sized = withRunLooks(inNeighboursSize({ ...op, offset }, page), { fontSize: ptToPx(USUAL_PT, page.scale) });
  return Math.ceil(frameHeight(sized, width, insetOf(sized, page)));
}
