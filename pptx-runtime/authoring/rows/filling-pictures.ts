/** Lets pictures that fill the width of their card do so when the entries of a row become narrower or wider. */
import { compact } from "../../../shared/index.ts";
import type { NodeInfo } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect } from "../../render/index.ts";
import { cropFor, fillsCard } from "../drawn/picture-frames.ts";
import { type Batch, isPicture } from "./batch.ts";

/** Whether an element keeps its proportions in an entry that becomes narrower or wider. */
export function keepsProportions(info: NodeInfo, batch: Batch): boolean {
  return isPicture(info, batch) && !fillsCard(info, batch.page);
}

/** The op that crops such a picture to the proportions of its new box. */
export function cropping(
  { page, slide }: Batch,
  info: NodeInfo,
  box: PxRect,
  { el, group }: { readonly el: string; readonly group?: string | undefined },
): OpRecord[] {
  const crop = fillsCard(info, page) ? cropFor(info, box, page) : undefined;
  return crop ? [{ op: "setPictureSrcRect", target: compact({ slide, el, group }), ...crop }] : [];
}
