/** Ties a request on a selection to its elements, wherever their slide moves and whatever ids they get. */
import { areaOf, intersectionArea, lastingIds, pageRect } from "../../../pptx-runtime/analysis/index.ts";
import { entriesOn } from "../../../pptx-runtime/authoring/portable.ts";
import type { RenderNode, RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { underRunTimeIds } from "../../../pptx-runtime/layout-script/index.ts";
import {
  allNodes,
  canEditSlide,
  currentSlide,
  type EditorState,
  isShape,
  pathTo,
  resolveElementReference,
  selectedNodes,
} from "../editor/index.ts";
import type { Scope } from "./store.ts";

/** The selected elements. Undefined if there are none, or if they are on a master. */
export function selectedScope(state: EditorState): Scope | undefined {
  const nodes = canEditSlide(state) ? selectedNodes(state) : [];
  if (nodes.length === 0) return undefined;
  const targets = nodes.flatMap((node) => [node.sourceId, ...lastingIds(node)]);
  return { slideId: currentSlide(state)?.slideId, slideIndex: state.current, targets };
}

/** Whether these are the selected elements, and all of them. */
export function isSelected(scope: Scope, state: EditorState): boolean {
  const selected = canEditSlide(state) ? selectedNodes(state) : [];
  const nodes = scopedNodes(scope, currentSlide(state));
  return nodes.length > 0 && nodes.length === selected.length && nodes.every((node) => selected.includes(node));
}

export function slideIndexOf({ slideId }: Scope, slides: readonly RenderSlide[]): number {
  return slides.findIndex((slide) => slide.slideId === slideId);
}

/** The elements of a scope, also those in groups. There are none on any other slide. */
export function scopedNodes(scope: Scope, slide: RenderSlide | undefined): readonly RenderNode[] {
  if (!slide || slide.slideId !== scope.slideId) return [];
  const nodes = allNodes(slide.nodes.filter(({ decoration }) => !decoration));
  const found = resolveElementReference([{ ...slide, nodes }], scope);
  return found.ok ? [...new Set(found.nodes)] : [];
}

/** The elements that a request may change if it is limited to this scope. A text also stands for its card. */
export function allowedIds(scope: Scope, slide: RenderSlide): Set<string> {
  const nodes = scopedNodes(scope, slide);
  const cards = nodes.flatMap((node) => cardOf(node, slide) ?? []);
  return new Set(allNodes([...nodes, ...cards]).map((node) => node.sourceId));
}

/**
 * A request that deletes an element of its scope, or the group around it, may delete the whole card or other entry to
 * which the element belongs. Returns the ids of everything in these entries.
 */
export function idsOfEntries(scope: Scope, slide: RenderSlide, deleted: readonly string[]): Set<string> {
  const entriesAround = entriesOn(underRunTimeIds(slide));
  const isDeleted = (id: string) => pathTo(slide, id).some(({ sourceId }) => deleted.includes(sourceId));
  const gone = [...allowedIds(scope, slide)].filter(isDeleted);
  return new Set(gone.flatMap((id) => entriesAround(id)[0]?.elements.map((element) => element.id) ?? []));
}

/** The minimum share of a text that lies on its card. */
const ON_CARD = 0.9;
/** The maximum size of a card, relative to the slide. A larger shape is the background of several texts. */
const MAX_CARD = 0.5;

/** The shape on which a text without a fill of its own stands. People see and select both as one card. */
export function cardOf(node: RenderNode, slide: RenderSlide): RenderNode | undefined {
  if (!isShape(node) || node.fill.kind !== "none" || node.stroke) return undefined;
  const group = pathTo(slide, node.sourceId).at(-2);
  const beside = group?.type === "group" ? group.children : slide.nodes;
  const behind = beside.slice(0, Math.max(0, beside.indexOf(node)));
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
