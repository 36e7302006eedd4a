/** Ties a request on a selection to its elements, wherever their slide moves and whatever ids they get. */
import type { RenderNode, RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import {
  allNodes,
  canEditSlide,
  currentSlide,
  type EditorState,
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
  return new Set(allNodes(scopedNodes(scope, slide)).map((node) => node.sourceId));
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
