/** Used for moving, resizing and rotating: shows a draft that follows the pointer, and makes one edit at the end. */
import type { RenderNode, RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { type Frames, framesOf, isLine, placeElements, previewPlacement, withFrames } from "../../arrange/index.ts";
import { editor, findNode, updateNode } from "../../editor/index.ts";
import { type Marks, slideNow, stage } from "../store.ts";

interface Reframing {
  readonly slide: RenderSlide;
  /** The frames at the start of the gesture. */
  readonly frames: Frames;
  /** Shows a draft. With `asCopy`, the elements also stay in sight where they were. */
  show(frames: Frames, marks: Marks, asCopy?: boolean): void;
  commit(): Promise<void>;
  leave(): void;
}

/**
 * Drafts new frames for the selection, which follow the pointer at once. Text that flows anew and connectors that
 * follow can only be worked out by the main process, and come from previews. There is one request at a time, and the
 * next is for wherever the pointer is by then.
 */
export function reframing(changesSize = false): Reframing | undefined {
  const slide = slideNow();
  const { selectedIds } = editor.getState();
  const start = framesOf(slide, selectedIds);
  const [onlyId] = start.keys();
  if (!slide || !onlyId) return undefined;
  const hasOtherLines = slide.nodes.some((node) => !node.decoration && node.sourceId !== onlyId && isLine(node));
  const wantsPreviews = start.size === 1 && (changesSize || hasOtherLines);
  let [frames, asked] = [start, start];
  let previewed: readonly RenderNode[] = [];
  let [isAsking, isOver, isCopy] = [false, false, false];

  const draft = () => {
    const resting = slideNow() ?? slide;
    if (isCopy) return withCopies(resting, frames);
    const adopt = (into: RenderSlide, node: RenderNode) => updateNode(into, node.sourceId, () => node);
    return withFrames(previewed.reduce(adopt, resting), frames);
  };
  const hasFollowed = (node: RenderNode) =>
    isLine(node) &&
    !node.decoration &&
    JSON.stringify(node.box) !== JSON.stringify(findNode(slide, node.sourceId)?.box);

  const askForPreviews = async () => {
    isAsking = true;
    while (!isOver && asked !== frames) {
      asked = frames;
      const frame = frames.get(onlyId);
      // If the preview fails, the draft is just less exact.
      const preview = frame && (await previewPlacement(slide, onlyId, frame).catch(() => null));
      if (!preview || isOver) continue;
      const laidOut = changesSize ? findNode(preview, onlyId) : undefined;
      previewed = [...preview.nodes.filter(hasFollowed), ...(laidOut ? [laidOut] : [])];
      stage.setState({ draft: draft() });
    }
    isAsking = false;
  };

  return {
    slide,
    frames: start,
    show(next, marks, asCopy = false) {
      [frames, isCopy] = [next, asCopy];
      stage.setState({ draft: draft(), marks });
      if (wantsPreviews && !isAsking) void askForPreviews();
    },
    async commit() {
      if (JSON.stringify([...frames]) !== JSON.stringify([...start])) await placeElements(frames, draft());
    },
    leave() {
      isOver = true;
    },
  };
}

function withCopies(slide: RenderSlide, frames: Frames): RenderSlide {
  const copies = withFrames(slide, frames).nodes.filter((node) => !slide.nodes.includes(node));
  return { ...slide, nodes: [...slide.nodes, ...copies] };
}
