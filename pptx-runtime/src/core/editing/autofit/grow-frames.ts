/** A frame that follows its text grows in the same revision as the edit that made the text too tall for it. */
import { ANGLE_UNITS_PER_DEGREE, compact, EMU_PER_PX } from "../../../../../shared/index.ts";
import type { RenderNode, RenderSlide } from "../../../../pptx-render/index.ts";
import type { AppliedRecord, OpRecord } from "../../../engine/index.ts";
import type { DocumentState } from "../../../persistence/index.ts";
import { depthFirst } from "../../rendering/node-ids.ts";
import type { SlideRenderer } from "../../rendering/render-slide.ts";
import { draftOf } from "../drafts.ts";
import { collectResizeFrames, type ResizeFrame } from "./resize-frames.ts";

const TOLERANCE_PX = 0.01;
const UNSUPPORTED =
  "autofit:resize currently supports horizontal text in top-level shapes or direct group children; resize this frame explicitly.";

/** `edited` with its frames grown, and the records of that. Only slides with a changed frame are rendered. */
export function growTextFrames(
  edited: DocumentState,
  base: DocumentState,
  render: SlideRenderer,
): { draft: DocumentState; records: AppliedRecord[] } {
  const earlier = base.opened.deck.slides;
  const ops = edited.opened.deck.slides.flatMap((slide, index) => {
    if (slide === earlier[index]) return [];
    const previous = earlier.find(({ path }) => path === slide.path);
    const frames = collectResizeFrames(slide, previous);
    return frames.length > 0 ? autofitOps(frames, render(edited.opened, slide, index + 1), index) : [];
  });
  if (ops.length === 0) return { draft: edited, records: [] };

  const { draft, transaction } = draftOf(edited, { ops });
  if (!draft) throw new Error("Text frame autofit failed; the edit was not committed", { cause: transaction.failures });
  return { draft, records: transaction.records ?? [] };
}

function autofitOps(frames: readonly ResizeFrame[], { nodes, scale }: RenderSlide, slideIndex: number): OpRecord[] {
  const allNodes = depthFirst(nodes);
  return frames.flatMap((frame) => {
    const { id, transform } = frame.element;
    const cy = grownHeight(
      frame,
      allNodes.find(({ sourceId }) => sourceId === id),
      scale,
    );
    if (cy === undefined) return [];
    return compact({
      op: "setTransform",
      target: { slide: slideIndex, el: id },
      group: frame.groups[0],
      box: { ...transform.offset, cy },
      rotDeg: transform.rot / ANGLE_UNITS_PER_DEGREE,
    });
  });
}

/** In the EMU of the frame's own group. Absent when the text fits: a frame never shrinks. */
function grownHeight(frame: ResizeFrame, node: RenderNode | undefined, slideScale: number): number | undefined {
  if ((node?.type !== "shape" && node?.type !== "text") || !node.text) return undefined;
  const { element, groups, selfChanged } = frame;
  if (element.text?.vert || groups.length > 1) {
    if (selfChanged) throw new Error(UNSUPPORTED);
    return undefined;
  }
  const { contentHeight, insets } = node.text;
  const neededPx = contentHeight + insets.t + insets.b;
  if (neededPx <= node.box.h + TOLERANCE_PX) return undefined;
  const emuPerPx = node.box.h === 0 ? EMU_PER_PX / slideScale : element.transform.offset.cy / node.box.h;
  return Math.ceil(neededPx * emuPerPx);
}
