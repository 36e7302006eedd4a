/** Ties a request on a selection to its elements, wherever their slide moves and whatever ids they get. */
import { areaOf, intersectionArea, pageRect } from "../../../pptx-runtime/analysis/index.ts";
import type { RenderNode, RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import {
  allNodes,
  canEditSlide,
  currentSlide,
  type EditorState,
  isShape,
  pathTo,
  resolveElementReference,
} from "../editor/index.ts";
import type { Scope } from "./store.ts";

/** Identifies a selection. The key is empty if nothing is selected that a request could be limited to. */
export function selectionKey(state: EditorState): string {
  return canEditSlide(state) ? state.selectedIds.join("\n") : "";
}

/** The elements that a request on this selection may change. A member of a group stands for its whole group. */
export function scopeOfSelection(state: EditorState): Scope | undefined {
  const slide = currentSlide(state);
  const nodes = state.selectedIds.flatMap((id) => pathTo(slide, id)[0] ?? []);
  if (!canEditSlide(state) || nodes.length === 0) return undefined;
  const targets = nodes.flatMap(({ sourceId, durableId }) => (durableId ? [sourceId, durableId] : [sourceId]));
  return { slideId: slide?.slideId, slideIndex: state.current, targets };
}

export function slideIndexOf({ slideId }: Scope, slides: readonly RenderSlide[]): number {
  return slides.findIndex((slide) => slide.slideId === slideId);
}

/** The nodes that a scope allows. There are none on any other slide. */
export function scopedNodes(scope: Scope, slide: RenderSlide | undefined): readonly RenderNode[] {
  if (!slide || slide.slideId !== scope.slideId) return [];
  const found = resolveElementReference([slide], scope);
  return found.ok ? found.nodes : [];
}

export function allowedIds(scope: Scope, slide: RenderSlide): Set<string> {
  const nodes = scopedNodes(scope, slide);
  const cards = nodes.flatMap((node) => cardOf(node, slide) ?? []);
  return new Set(allNodes([...nodes, ...cards]).map((node) => node.sourceId));
}

/** The minimum share of a text that lies on its card. */
const ON_CARD = 0.9;
/** The maximum size of a card, relative to the slide. A larger shape is the background of several texts. */
const MAX_CARD = 0.5;

/** The shape on which a text without a fill of its own stands. People see and select both as one card. */
export function cardOf(node: RenderNode, slide: RenderSlide): RenderNode | undefined {
  if (!isShape(node) || node.fill.kind !== "none" || node.stroke) return undefined;
  const behind = slide.nodes.slice(0, Math.max(0, slide.nodes.indexOf(node)));
  const card = behind.findLast(
    (other) =>
      isShape(other) &&
      other.fill.kind !== "none" &&
      intersectionArea(other.box, node.box) >= ON_CARD * areaOf(node.box),
  );
  return card && !card.decoration && areaOf(card.box) <= MAX_CARD * areaOf(pageRect(slide)) ? card : undefined;
}

/** The id that stays with an element when edits give it a new run-time id. */
export function lastingId({ durableId, sourceId }: RenderNode): string {
  return durableId ?? sourceId;
}

/** The new run-time ids of a slide's elements, by the old ones. Unchanged ids are left out. */
export function renamedIds(before: RenderSlide, after: RenderSlide): Map<string, string> {
  if (before.slideId !== after.slideId) return new Map();
  const own = ({ nodes }: RenderSlide) => allNodes(nodes.filter(({ decoration }) => !decoration));
  const now = new Map(own(after).map((node) => [lastingId(node), node.sourceId]));
  const pairs = own(before).map((node) => [node.sourceId, now.get(lastingId(node)) ?? node.sourceId] as const);
  return new Map(pairs.filter(([was, is]) => was !== is));
}
