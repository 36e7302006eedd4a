/** Tells the model what the person has selected, and so what "this" and "here" mean in a request. */
import { joinPresent } from "../../../../pptx-runtime/analysis/index.ts";
import { entriesOn } from "../../../../pptx-runtime/authoring/portable.ts";
import type { RenderSlide } from "../../../../pptx-runtime/contract/index.ts";
import { underRunTimeIds } from "../../../../pptx-runtime/layout-script/index.ts";
import { shortened } from "../../../../shared/index.ts";
import {
  activeRange,
  allNodes,
  type EditorState,
  elementTextSummary,
  pathTo,
  selectedNode,
  selectedSlideIndices,
} from "../../editor/index.ts";
import { typing } from "../../text/index.ts";
import { cardOf, scopedNodes, selectedScope } from "../scope.ts";
import type { Scope, Selection } from "../store.ts";

/** The most letters with which an element is named. The model can read the whole text by its tools. */
const NAME_LENGTH = 40;

/** How the model should take the selection. */
const MEANING = [
  '"This", "these" and "here" mean the selection, or the whole card, step or other entry around it, with all its elements.',
  "What you add without a box, with as many lines as the others have, continues the row of the selection after its last entry, or else the slide's largest row.",
  "The request isn't limited to the selection, but change nothing else unless the request names it or entails it, as when a gap closes or numbers count on.",
  "If the request is about something else, the selection is only left from before: ignore it.",
];
const LIMIT = [
  "The user has limited this request to these elements. All others keep their words and looks, and nothing can be added.",
  "To delete one of these, delete its whole card or entry, and the row closes the gap.",
  "For anything else, tell the user to ask again without the limit to the selection.",
];

export function selectionIn(state: EditorState): Selection {
  const node = selectedNode(state);
  const slides = selectedSlideIndices(state);
  return {
    elements: selectedScope(state),
    cells: node?.type === "table" ? activeRange(state, node) : undefined,
    words: typing.getState().open?.wordsMeant().trim(),
    slideIds: slides.length > 1 ? slides.map((index) => state.slides[index]?.slideId) : [],
  };
}

/** Names an element by its id and its words, which for a group are those of its members. */
function named(id: string, slide: RenderSlide): string {
  const texts = allNodes(pathTo(slide, id).slice(-1)).map(elementTextSummary);
  const words = texts.filter(Boolean).join(" / ");
  return words ? `${id} ${JSON.stringify(shortened(words, NAME_LENGTH))}` : id;
}

/** Lists elements with the card, the group and the entry of a row to which each belongs. */
function listed(scope: Scope, slide: RenderSlide): string[] {
  const entriesAround = entriesOn(underRunTimeIds(slide));
  const nodes = scopedNodes(scope, slide);
  const elements = nodes.map((node) => {
    const card = cardOf(node, slide)?.sourceId;
    const group = pathTo(slide, node.sourceId).at(-2)?.sourceId;
    return joinPresent(", ", [
      `- ${node.type} ${named(node.sourceId, slide)}`,
      card && `the text of the card ${card}, which has its fill and border`,
      group && `in the group ${group}`,
    ]);
  });
  const entries = nodes.flatMap(({ sourceId }) =>
    entriesAround(sourceId).map(({ elements, place, count, isColumn }) => {
      const parts = elements.map(({ id }) => named(id, slide));
      return `- entry ${place} of ${count} in a ${isColumn ? "column" : "row"}: ${parts.join(", ")}`;
    }),
  );
  return [...elements, ...(entries.length > 0 ? ["This belongs to:", ...new Set(entries)] : [])];
}

/** Tells what is selected within an element. */
export function partMeant({ cells, words }: Pick<Selection, "cells" | "words">): string {
  return joinPresent("; ", [
    cells && `the selected cells, counted from 0, are ${JSON.stringify(cells)}`,
    words && `the cursor is at the words ${JSON.stringify(words)}`,
  ]);
}

export function describeSelection(
  { elements, slideIds = [], ...part }: Selection,
  slides: readonly RenderSlide[],
  isLimit = false,
): string[] {
  const slideIndex = slides.findIndex(({ slideId }) => elements && slideId === elements.slideId);
  const slide = slides[slideIndex];
  const selected = elements && slide ? listed(elements, slide) : [];
  const chosen = slides.flatMap(({ slideId }, index) => (slideIds.includes(slideId) ? index : []));
  const lines: string[] = [];
  if (chosen.length > 0) lines.push(`The user has selected these slides: slideIndex ${chosen.join(", ")}.`);
  if (selected.length > 0) {
    lines.push(`The user has selected on slideIndex ${slideIndex}:`, ...selected);
    const within = partMeant(part);
    if (within) lines.push(`In it, ${within}.`);
  }
  return lines.length > 0 ? [...lines, ...(isLimit ? LIMIT : MEANING)] : [];
}
