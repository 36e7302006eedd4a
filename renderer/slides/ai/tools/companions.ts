/**
 * A new entry of a row comes with all that the others have, such as icons and bars. A model that draws these as well, in
 * later calls of the same answer, can't have known: what says the same isn't drawn twice, and what doesn't replaces them.
 */
import { areaOf, centreInside, collectNodeInfos, hasText, unionRect } from "../../../../pptx-runtime/analysis/index.ts";
import type { CanonicalOp, RenderSlide, SlidesArg } from "../../../../pptx-runtime/contract/index.ts";
import { underRunTimeIds } from "../../../../pptx-runtime/layout-script/index.ts";
import { isRecord } from "../../../../shared/index.ts";
import { pathTo } from "../../editor/index.ts";
import { lastingId } from "../scope.ts";
import { readSlide, type ToolCall } from "./tool.ts";

type Drawing = SlidesArg<"planDrawing">[number];

/** How much larger than the companions in it a drawing may be that is meant in their place. */
const LARGER = 3;
/** How much larger than the drawing a companion may be. */
const LEEWAY = 1.25;

/** Notes the elements that came with a new entry. The model's own ops are those from `from` to `to`. */
export function noteCompanions(
  { turn }: ToolCall,
  slides: readonly RenderSlide[],
  ops: readonly CanonicalOp[],
  created: readonly (readonly string[])[],
  { from, to }: { readonly from: number; readonly to: number },
): void {
  const copies = ops.flatMap((op, at) =>
    "copyOf" in op && op.copyOf && (at < from || at >= to) ? (created[at] ?? []) : [],
  );
  for (const slide of slides) {
    for (const node of copies.flatMap((id) => pathTo(slide, id).at(-1) ?? [])) turn.companionIds.add(lastingId(node));
  }
}

/** The ops without those that repeat a companion. Companions that give way to another drawing are deleted. */
export async function besideCompanions(given: readonly Drawing[], call: ToolCall): Promise<Drawing[]> {
  if (call.turn.companionIds.size === 0) return [...given];
  const ops: Drawing[] = [];
  for (const op of given) {
    const { offset, target, paragraphs, clientRef } = op;
    const slideIndex = isRecord(target) ? target.slide : undefined;
    // Later ops may need an element that has a reference.
    if (op.op !== "addElement" || clientRef !== undefined || !isRecord(offset) || typeof slideIndex !== "number") {
      ops.push(op);
      continue;
    }
    const box = { x: Number(offset.x), y: Number(offset.y), w: Number(offset.cx), h: Number(offset.cy) };
    const slide = await readSlide(slideIndex);
    const inPlace = collectNodeInfos(underRunTimeIds(slide)).filter((info) => {
      const node = pathTo(slide, info.id).at(-1);
      const isCompanion = node && call.turn.companionIds.has(lastingId(node));
      return isCompanion && centreInside(info, box) && info.w <= LEEWAY * box.w && info.h <= LEEWAY * box.h;
    });
    const isMeant = inPlace.length > 0 && areaOf(box) <= LARGER * areaOf(unionRect(inPlace) ?? box);
    const words = wordsOf(paragraphs);
    const isRepeated = words === "" || inPlace.some(({ text }) => text.includes(words));
    if (isMeant && isRepeated) continue;
    const replaced = isMeant ? inPlace.filter((info) => !hasText(info)) : [];
    // The row may have been spaced anew since the model has read the places.
    const like = replaced.find((info) => box.w <= LEEWAY * info.w && box.h <= LEEWAY * info.h);
    ops.push(
      like ? { ...op, offset: { x: like.x, y: like.y, cx: like.w, cy: like.h } } : op,
      ...replaced.map(({ id }) => ({ op: "deleteElement", target: { slide: slideIndex, el: id } })),
    );
  }
  return ops;
}

function wordsOf(paragraphs: unknown): string {
  const lines = Array.isArray(paragraphs) ? paragraphs.filter(isRecord) : [];
  const runs = lines.map((line) => (Array.isArray(line.runs) ? line.runs.filter(isRecord) : []));
  return runs
    .map((line) => line.map(({ text }) => text).join(""))
    .join("\n")
    .trim();
}
