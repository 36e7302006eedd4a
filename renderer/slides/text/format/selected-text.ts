/**
 * The text to which the ribbon's commands apply: the selected part of an open text, or else all text of the selected
 * elements.
 */
import type { TextAddress } from "../../../../pptx-runtime/contract/index.ts";
import type { RenderNode } from "../../../../pptx-runtime/render/portable.ts";
import { activeCells, type EditorState, isShape, pathTo, selectedNodes, shownSlide } from "../../editor/index.ts";
import { addressOf, knownText, readText } from "../document-text.ts";
import { fontUsage, layoutsOf } from "../model/font-usage.ts";
import { summarize, type TextSummary, type Written } from "../model/formatting.ts";
import { type ParagraphFormat, WIDE_RE } from "../model/paragraphs.ts";
import { t } from "../texts.ts";
import { refreshCommands, typing } from "../typing.ts";

interface SelectedText {
  /**
   * The shapes and tables that contain the text. A selected group is replaced by its shapes. Of a table, only the
   * selected cells count.
   */
  readonly holders: readonly RenderNode[];
  readonly chosenCells: EditorState["chosenCells"];
  summary?: TextSummary | undefined;
}

const bySelection = new WeakMap<readonly RenderNode[], SelectedText>();

function selectedText(state: EditorState): SelectedText {
  const nodes = selectedNodes(state);
  const known = bySelection.get(nodes);
  if (known && known.chosenCells === state.chosenCells) return known;
  const depthOf = ({ sourceId }: RenderNode) => pathTo(shownSlide(state), sourceId).length;
  const holders = nodes
    .flatMap((node): RenderNode[] => (node.type === "group" && !node.diagram ? node.children : [node]))
    .filter((node) =>
      node.type === "table" ? !state.master && depthOf(node) === 1 : isShape(node) && node.text && depthOf(node) <= 2,
    )
    .map((node) => (node.type === "table" && state.chosenCells ? { ...node, cells: activeCells(state, node) } : node));
  const selected = { holders, chosenCells: state.chosenCells };
  bySelection.set(nodes, selected);
  return selected;
}

export function textHolders(state: EditorState): readonly RenderNode[] {
  return selectedText(state).holders;
}

export function addressesOf(state: EditorState, node: RenderNode): TextAddress[] {
  if (node.type !== "table") return [addressOf(state, node.sourceId)];
  return node.cells.map((cell) => addressOf(state, node.sourceId, cell));
}

export function hasText(state: EditorState): boolean {
  return (state.editing ?? state.editingCell) !== null || textHolders(state).length > 0;
}

function whyNoText(state: EditorState): string {
  const isDiagram = selectedNodes(state).some((node) => node.type === "group" && node.diagram);
  return isDiagram ? t.inDiagram() : t.selectText();
}

export const ON_TEXT = { enabled: hasText, whyUnavailable: whyNoText, inTextFields: "formatted" } as const;

/** The paragraph formats that can be read from the drawing: alignment and bullet, but not the spacing. */
function drawnFormats(node: RenderNode): ParagraphFormat[] {
  const starts = layoutsOf(node).flatMap(({ lines }) => lines.filter(({ paraStart }) => paraStart));
  return starts.map(({ align = "left", runs }) => {
    const char = runs.find(({ isBullet }) => isBullet)?.text;
    return {
      align,
      bullet: char === undefined ? { type: "none" } : /^\d/.test(char) ? { type: "number" } : { type: "char", char },
    };
  });
}

/**
 * Summarises the text of the selected elements. For a single shape, the document is asked for its paragraphs. Until
 * they arrive, and for several elements, the formats are read from the drawing.
 */
function summarizeElements(state: EditorState, selected: SelectedText): TextSummary {
  const slide = shownSlide(state);
  const [only, ...others] = selected.holders;
  const address = isShape(only) && others.length === 0 ? addressOf(state, only.sourceId) : undefined;
  const paragraphs = address && knownText(slide, address)?.paragraphs;
  if (paragraphs) {
    const written = paragraphs.filter(({ runs }) => runs.some(({ text }) => text.trim() !== ""));
    const telling = written.length > 0 ? written : paragraphs;
    const runs = telling
      .flatMap((paragraph) => paragraph.runs)
      .filter(({ text }) => written.length === 0 || text.trim() !== "");
    return summarize(
      runs.map(({ look, text }) => ({ font: look, isWide: WIDE_RE.test(text) })),
      telling.map(({ format }) => format),
    );
  }
  const learn = (text: unknown) => {
    if (!text) return;
    selected.summary = undefined;
    refreshCommands();
  };
  if (address) readText(slide, address).then(learn, () => {});
  // An element without text has none of the attributes.
  const fonts = selected.holders.map((node): Written[] => fontUsage(node, slide?.scale ?? 1));
  const drawn = summarize(
    fonts.flatMap((usage) => (usage.length > 0 ? usage : [{ font: {}, isWide: false }])),
    selected.holders.flatMap(drawnFormats),
  );
  return { ...drawn, lineSpacingPct: undefined, spaceBeforePt: undefined, spaceAfterPt: undefined };
}

export function textSummary(state: EditorState): TextSummary {
  const typed = typing.getState().summary;
  if (typed) return typed;
  const selected = selectedText(state);
  selected.summary ??= summarizeElements(state, selected);
  return selected.summary;
}
