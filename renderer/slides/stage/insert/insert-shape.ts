/** A new shape, line or text box: drawn at once, and put right when the main process has made it. */
import type { RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { deleteElements } from "../../arrange/index.ts";
import {
  api,
  currentSlide,
  editor,
  FIT_WIDTH,
  findNode,
  inOneStep,
  isShape,
  newProjectedId,
  type Projection,
  projectEdit,
  reportFailure,
  selectWithKeys,
  setStatus,
  settle,
  updateNode,
  writtenText,
} from "../../editor/index.ts";
import { beginTextEditing } from "../../text/index.ts";
import { glueOf, type Site } from "../rules/connectors.ts";
import { defaultLook, defaultSize, endsOfRect, type InsertRect, isLineKind, withProjectedNode } from "./new-shape.ts";

interface Glue {
  readonly start?: Site | undefined;
  readonly end?: Site | undefined;
}

export async function insertShape(kind: string, rect: InsertRect, { start, end }: Glue = {}): Promise<void> {
  setStatus("");
  const { id, rename, bind } = newProjectedId();
  const { x, y, w, h } = rect;
  const frame = { xPx: Math.round(x), yPx: Math.round(y), wPx: Math.round(w), hPx: Math.round(h), ...FIT_WIDTH };
  const needsEnds = Boolean(start || end || rect.flipH || rect.flipV);
  const isFigure = kind !== "textbox" && !isLineKind(kind);
  let realId: string | undefined;

  /** Adds the shape to the deck. The one on the page gets the real id at once, and the final drawing at the end. */
  async function send(projection: Projection) {
    const { slideIndex, redraw, keep } = projection;
    const slideId = editor.getState().slides[slideIndex]?.slideId;
    const added = await api.addElement({ slideIndex, kind, ...frame, ...defaultLook(kind) }, { projected: true });
    if (!added) return null;
    const { sourceId } = added;
    rename(sourceId);
    redraw((slide) => updateNode(slide, id, (node) => ({ ...node, sourceId, id: `render:${sourceId}` })));
    keep((slide) => withProjectedNode(slide, sourceId, kind, rect));
    realId = sourceId;
    const [from, to] = endsOfRect(rect);
    const ends = { x1Px: from.x, y1Px: from.y, x2Px: to.x, y2Px: to.y, start: glueOf(start), end: glueOf(end) };
    const element = { slideIndex: projection.slideIndex, sourceId };
    const made = needsEnds
      ? await api.editConnectorEndpoints({ ...element, ...ends, ...FIT_WIDTH })
      : await (isFigure ? api.setTextAnchor({ ...element, anchor: "middle" }) : drawnSlide(slideId));
    redraw((slide) => updateNode(slide, sourceId, (node) => findNode(made ?? undefined, sourceId) ?? node));
    return added.ack;
  }

  try {
    await projectEdit(
      (slide) => withProjectedNode(slide, id, kind, rect),
      (projection) => {
        selectWithKeys([id]);
        return needsEnds || isFigure ? inOneStep(() => send(projection)) : send(projection);
      },
    );
  } finally {
    bind(realId);
  }
  const { selectedIds, editing } = editor.getState();
  if (kind !== "textbox" || !realId || !selectedIds.includes(realId)) return;
  // If somebody has typed into it already, the text is open.
  if (!editing) beginTextEditing({ sourceId: realId });
  removeIfLeftEmpty(realId).catch(reportFailure);
}

/** Deletes a text box in which nothing was typed once it is no longer selected, since nobody could see it any more. */
async function removeIfLeftEmpty(sourceId: string): Promise<void> {
  const { documentKey, slides, current } = editor.getState();
  await new Promise<void>((left) => {
    const stop = editor.subscribe(({ selectedIds }) => {
      if (selectedIds.includes(sourceId)) return;
      stop();
      left();
    });
  });
  await settle();
  const state = editor.getState();
  const slide = currentSlide(state);
  if (state.documentKey !== documentKey || state.master || slide?.slideId !== slides[current]?.slideId) return;
  const node = findNode(slide, sourceId);
  if (isShape(node) && node.fill.kind === "none" && !node.stroke && writtenText(node) === "")
    await deleteElements([sourceId]);
}

/**
 * The slide as the main process draws it. The page's own node lacks what only that knows, such as how text would be set
 * in it.
 */
async function drawnSlide(slideId = ""): Promise<RenderSlide | null> {
  const answer = await api.query({ kind: "slide", slideId });
  return answer.ok && answer.value.kind === "slide" ? answer.value.slide : null;
}

export function insertAtCenter(slide: RenderSlide, kind: string): Promise<void> {
  const { w, h } = defaultSize(kind);
  return insertShape(kind, { x: (slide.widthPx - w) / 2, y: (slide.heightPx - h) / 2, w, h });
}
