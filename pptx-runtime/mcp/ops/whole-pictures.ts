/** Corrects the frames of pictures, since agents often ignore the pictures' proportions. */
import { readImageHeader } from "../../../machine/index.ts";
import { isRecord, mapValues, roundTo } from "../../../shared/index.ts";
import { bottomOf, rightOf } from "../../analysis/index.ts";
import { boxOf, coverCropFractions } from "../../authoring/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { PxRect } from "../../render/index.ts";

/** The maximum distance between the sides of a caption and of its picture, relative to the picture's width. */
const ALIGNED = 0.05;

/** Corrects the frames of pictures. Their captions are moved with them. */
export function withWholePictures(ops: readonly OpRecord[], notices: string[]): OpRecord[] {
  const moved: { readonly from: PxRect; readonly to: PxRect }[] = [];
  // Next to text, the picture is aligned with its top.
  const isBesideText = ops.some(({ op, target }) => op === "setText" && isRecord(target) && target.el === "@body");
  const pictures = ops.map((op, index) => {
    const { whole, notice } = withWholePicture(op, isBesideText ? "top" : "middle");
    const [from, to] = [boxOf(op), boxOf(whole)];
    if (!notice || !from || !to) return whole;
    notices.push(`ops[${index}]: ${notice}`);
    moved.push({ from, to });
    return whole;
  });
  return pictures.map((op) => {
    const box = op.kind === "textbox" && !isCentred(op) ? boxOf(op) : undefined;
    const picture = box && moved.find(({ from }) => isAligned(box, from));
    if (!picture) return op;
    const { from, to } = picture;
    const isBelow = box.y >= from.y + from.h / 2;
    const y = box.y + (isBelow ? bottomOf(to) - bottomOf(from) : to.y - from.y);
    return { ...op, offset: mapValues({ x: to.x, y, cx: rightOf(box) - to.x, cy: box.h }, Math.round) };
  });
}

function isAligned(text: PxRect, picture: PxRect): boolean {
  const isNear = (distance: number) => Math.abs(distance) <= ALIGNED * picture.w;
  return isNear(text.x - picture.x) && isNear(rightOf(text) - rightOf(picture));
}

function isCentred({ paragraphs }: OpRecord): boolean {
  return Array.isArray(paragraphs) && paragraphs.some((one) => isRecord(one) && one.align === "center");
}

/** Shows the whole picture in its frame, unless the operation has a crop. A picture that replaces another one fills it. */
export function withWholePicture(
  op: OpRecord,
  place: "top" | "middle" = "middle",
): { whole: OpRecord; notice?: string } {
  const { offset, bytes } = op;
  const isReplacing = op.op === "replacePicture" && op.keepSrcRect !== true;
  if ((op.op !== "addPicture" && !isReplacing) || op.srcRect !== undefined || !isRecord(offset)) return { whole: op };
  const { width = 0, height = 0 } = (bytes instanceof Uint8Array && readImageHeader(bytes)) || {};
  const [x, y, w, h] = [offset.x, offset.y, offset.cx, offset.cy].map(Number) as [number, number, number, number];
  const crop = coverCropFractions(width, height, w, h);
  if (!crop || isReplacing) return { whole: crop ? { ...op, srcRect: crop } : op };
  const scale = Math.min(w / width, h / height);
  const [cx, cy] = [scale * width, scale * height];
  const srcRect = JSON.stringify(mapValues(crop, (share) => roundTo(share, 3)));
  return {
    whole: {
      ...op,
      offset: mapValues({ x: x + (w - cx) / 2, y: place === "top" ? y : y + (h - cy) / 2, cx, cy }, Math.round),
    },
    notice: `the picture has other proportions than its box, and was fitted into the ${place} of that. To fill the box, crop the picture by srcRect ${srcRect} in addPicture.`,
  };
}
