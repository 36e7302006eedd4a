/** The position of the text editor over the slide, and the layout of its frame. */
import type { CSSProperties } from "react";
import type { EditableText } from "../../../pptx-runtime/contract/index.ts";
import { emuToPx, ptToPx, type RenderSlide, type TextLayout } from "../../../pptx-runtime/render/portable.ts";
import { type Frame, findNode, frameOnSlide, frameOutOfGroup, isShape } from "../editor/index.ts";
import type { TextTarget } from "./begin.ts";

const DEFAULT_INSET_EMU = { across: 91440, down: 45720 };
const ANCHORS = { top: "start", middle: "unsafe center", bottom: "unsafe end" };
const UNTURNED = { rotationDeg: 0, flipH: false, flipV: false };

interface TextFrame {
  readonly frame: Frame;
  /** The layout of the text. Undefined until the shape has text. */
  readonly layout: TextLayout | undefined;
}

export function textFrameOf(slide: RenderSlide | undefined, target: TextTarget): TextFrame | undefined {
  const [node, frame] = [findNode(slide, target.sourceId), frameOnSlide(slide, target.sourceId)];
  if (!frame) return undefined;
  if (!("row" in target)) {
    // Text is rotated together with its shape, but never mirrored.
    const flipH = frame.flipV;
    return isShape(node) ? { frame: { ...frame, flipH }, layout: node.text } : undefined;
  }
  const cell = node?.type === "table" && node.cells.find(({ row, col }) => row === target.row && col === target.col);
  return cell ? { frame: frameOutOfGroup(frame, { ...cell, ...UNTURNED }), layout: cell.text } : undefined;
}

export function contentStyle(layout: TextLayout | undefined, text: EditableText | undefined, scale: number) {
  const [across, down] = [emuToPx(DEFAULT_INSET_EMU.across, scale), emuToPx(DEFAULT_INSET_EMU.down, scale)];
  const { l, t, r, b } = layout?.insets ?? { l: across, t: down, r: across, b: down };
  const turned = layout?.turned;
  const fontScale = layout?.fontScale ?? 1;
  const style: CSSProperties & Record<`--${string}`, string | number> = {
    ...(turned
      ? {
          left: turned.x,
          top: turned.y,
          width: turned.w,
          height: turned.h,
          rotate: `${turned.rotationDeg}deg`,
          transformOrigin: "0 0",
        }
      : { inset: `${t}px ${r}px ${b}px ${l}px` }),
    "--pt": `${ptToPx(1, scale)}px`,
    "--font-scale": fontScale,
    "--size-step": fontScale === 1 ? 0.01 : 1,
    "--anchor": ANCHORS[layout?.anchor ?? text?.anchor ?? "top"],
    "--columns": text?.numCol ?? "auto",
    "--column-gap": `${emuToPx(text?.spcCol ?? 0, scale)}px`,
  };
  return style;
}
