/** Chooses the gesture that a press on the slide begins, and the pointer's look before that. */
import type { RenderNode, RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { editChartData } from "../../charts/index.ts";
import {
  activeRange,
  cellsIn,
  chooseCells,
  type EditorState,
  editor,
  findNode,
  isShape,
  reportFailure,
  select,
  writtenText,
} from "../../editor/index.ts";
import { choosing } from "../../tables/index.ts";
import { hasPainter } from "../../text/index.ts";
import { isLineKind } from "../insert/new-shape.ts";
import { sitesAround } from "../rules/connectors.ts";
import { cellAt, isOnText } from "../rules/hits.ts";
import { placeholderTakesText } from "../rules/prompts.ts";
import { stage } from "../store.ts";
import { startTyping, stopTyping } from "../typing.ts";
import { erasing } from "./erasing.ts";
import { inking } from "./inking.ts";
import { inserting } from "./inserting.ts";
import { clickOrDrag, type Gesture, type Pointer } from "./machine.ts";
import { marquee } from "./marquee.ts";
import { moving } from "./moving.ts";
import { painting } from "./painting.ts";
import { keepBrowserFromSelecting, selectingText } from "./selecting-text.ts";
import { GLUE_PX } from "./surroundings.ts";

/** The pointer on a slide, with the ids of the top-level element under it and of the members within that. */
export interface Aim {
  readonly slide: RenderSlide;
  readonly pointer: Pointer;
  readonly hit: readonly string[];
}

/**
 * The element that a press is meant for: in a group that has been entered, its member, and otherwise the top-level
 * element.
 */
function targetOf({ slide, hit: [top, member] }: Aim, { enteredGroupId }: EditorState): RenderNode | undefined {
  const id = top === enteredGroupId ? member : top;
  return id === undefined ? undefined : findNode(slide, id);
}

/**
 * Tells whether a click opens the element's text. It does on the words of any shape, and anywhere in an element that is
 * there for text. A placeholder for a date or a number has to be selected first.
 */
function takesTypingAt(aim: Aim, node: RenderNode, { selectedIds }: EditorState): boolean {
  const isSelected = selectedIds.length === 1 && selectedIds[0] === node.sourceId;
  const isOrdinary = isShape(node) && !node.decoration && node.placeholder === undefined;
  return (isSelected || isOrdinary || isForText(node)) && isOnText(aim.slide, node, aim.pointer);
}

/**
 * Tells whether an element is there for text. In these, a click places the caret, and a drag selects words. Only their
 * border selects and moves them.
 */
function isForText(node: RenderNode): boolean {
  if (node.type === "table") return true;
  return isShape(node) && !node.decoration && (node.txBox === true || placeholderTakesText(node));
}

export function pressOn(aim: Aim): Gesture | undefined {
  const state = editor.getState();
  const { tool, master, selectedIds, enteredGroupId } = state;
  const { pointer } = aim;
  stopTyping();
  if (tool.kind === "insert" && !master) return inserting(tool.shape, pointer);
  if (tool.kind === "ink" && !master) return tool.pen === "eraser" ? erasing(pointer) : inking(tool.pen, pointer);
  if (tool.kind !== "select") editor.setState({ tool: { kind: "select" } });

  const node = targetOf(aim, state);
  if (node && hasPainter()) return painting(pointer, node);
  const adds = pointer.shift || pointer.mod;
  const isSelected = node !== undefined && selectedIds.includes(node.sourceId);
  // A click selects what fills the slide behind all else, but a drag across it is meant for the others.
  if (!node || (node.background && !isSelected)) {
    const kept = adds && !enteredGroupId ? selectedIds : [];
    select(kept);
    return clickOrDrag(
      pointer,
      () => node && select([...kept, node.sourceId]),
      () => marquee(pointer, kept),
    );
  }

  const { sourceId } = node;
  const isBeside = (aim.hit[0] === enteredGroupId) === (enteredGroupId !== null);
  if (!isSelected) select(adds && isBeside ? [...selectedIds, sourceId] : [sourceId]);
  const click = () => {
    const member = node.type === "group" && node.diagram ? undefined : aim.hit[1];
    if (adds) return isSelected && select(selectedIds.filter((id) => id !== sourceId));
    if (takesTypingAt(aim, node, state)) return startTyping(node, pointer);
    const entersGroup = isSelected && selectedIds.length === 1 && !enteredGroupId && !master && member;
    return select([entersGroup ? member : sourceId]);
  };
  return clickOrDrag(pointer, click, dragOver(aim, node, state) ?? (() => moving(pointer)));
}

/**
 * The gesture for a drag that begins on words or cells, which selects them. Undefined if the drag moves the element: by
 * its border, or along with others that are selected.
 */
function dragOver(aim: Aim, node: RenderNode, state: EditorState): (() => Gesture) | undefined {
  const { slide, pointer } = aim;
  const isPlain = !pointer.shift && !pointer.mod && !pointer.alt && !state.master;
  const isAmongOthers = state.selectedIds.length > 1 && state.selectedIds.includes(node.sourceId);
  if (!isPlain || isAmongOthers || !isForText(node) || !takesTypingAt(aim, node, state)) return undefined;
  if (node.type === "table") {
    const cell = state.enteredGroupId ? undefined : cellAt(slide, node, pointer);
    return cell && (() => choosing(node, cell, () => startTyping(node, pointer)));
  }
  if (writtenText(node) === "") return undefined;
  keepBrowserFromSelecting();
  return () => selectingText(pointer, node);
}

/** Opens what was double-clicked. The two clicks have already selected the element, and entered the group around it. */
export function doubleClickOn(aim: Aim): void {
  const state = editor.getState();
  const node = targetOf(aim, state);
  const { pointer } = aim;
  if (!node || state.tool.kind !== "select" || state.editingCell || pointer.shift || pointer.mod) return;
  const isEdited = state.editing?.sourceId === node.sourceId;
  if (state.editing && !isEdited) return;
  if (node.type === "chart") Promise.resolve(editChartData.run(state)).catch(reportFailure);
  else startTyping(node, pointer, isEdited ? "word" : undefined);
}

/** Selects what the menu will act on. */
export function rightPressOn(aim: Aim): void {
  const state = editor.getState();
  const node = targetOf(aim, state);
  if (!node) select([]);
  else if (!state.selectedIds.includes(node.sourceId)) select([node.sourceId]);
  const cell = node && cellAt(aim.slide, node, aim.pointer);
  if (!cell || node.type !== "table") return;
  const active = activeRange(editor.getState(), node);
  if (active && cellsIn(node, active).some(({ row, col }) => row === cell.row && col === cell.col)) return;
  stopTyping();
  chooseCells(node.sourceId, cell);
}

/** Returns the cursor. If a line is about to be drawn, this also shows where it could start. */
export function hoverOver(aim: Aim): string {
  const state = editor.getState();
  const { tool, master } = state;
  if (!master && tool.kind === "insert" && isLineKind(tool.shape)) {
    stage.setState({ marks: sitesAround(aim.slide, aim.pointer, GLUE_PX / aim.pointer.zoom) });
  }
  if (!master && (tool.kind === "insert" || tool.kind === "ink")) return "crosshair";
  const node = targetOf(aim, state);
  if (node && hasPainter()) return "copy";
  if (!node || (node.background && !state.selectedIds.includes(node.sourceId))) return "";
  return takesTypingAt(aim, node, state) ? "text" : "move";
}
