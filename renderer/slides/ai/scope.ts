/** A request on a selection is tied to its elements, wherever their slide moves and whatever they are called by then. */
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

/** Tells one selection from the next; empty when nothing is selected that a request could be limited to. */
export function selectionKey(state: EditorState): string {
  return canEditSlide(state) ? state.selectedIds.join("\n") : "";
}

/** A member of a group stands for its whole group. */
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

/** None on any other slide. */
export function scopedNodes(scope: Scope, slide: RenderSlide | undefined): readonly RenderNode[] {
  if (!slide || slide.slideId !== scope.slideId) return [];
  const found = resolveElementReference([slide], scope);
  return found.ok ? found.nodes : [];
}

export function allowedIds(scope: Scope, slide: RenderSlide): Set<string> {
  return new Set(allNodes(scopedNodes(scope, slide)).map((node) => node.sourceId));
}

/** Outlasts the edits that give a slide's elements new run-time ids. */
export function lastingId({ durableId, sourceId }: RenderNode): string {
  return durableId ?? sourceId;
}

/** The new run-time id of each element that has got one, by its old. */
export function renamedIds(before: RenderSlide, after: RenderSlide): Map<string, string> {
  if (before.slideId !== after.slideId) return new Map();
  const own = ({ nodes }: RenderSlide) => allNodes(nodes.filter(({ decoration }) => !decoration));
  const now = new Map(own(after).map((node) => [lastingId(node), node.sourceId]));
  const pairs = own(before).map((node) => [node.sourceId, now.get(lastingId(node)) ?? node.sourceId] as const);
  return new Map(pairs.filter(([was, is]) => was !== is));
}
