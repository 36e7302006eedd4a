/** The stage's own commands, which are mostly its keys. */
import { defineMessages } from "../../ui-kit/index.ts";
import {
  canEditSlide,
  type EditorCommand,
  type EditorState,
  editor,
  findNode,
  goToSlide,
  hasSelection,
  select,
  selectWithKeys,
  shownSlide,
} from "../editor/index.ts";
import { editText, goToNextText } from "../text/index.ts";
import { duplicateSlides } from "../whole-slides/index.ts";
import { insertAtCenter } from "./insert/insert-shape.ts";

const t = defineMessages({
  selectAll: ["全选", "Select All"],
  previous: ["上一张幻灯片", "Previous Slide"],
  next: ["下一张幻灯片", "Next Slide"],
  first: ["第一张幻灯片", "First Slide"],
  last: ["最后一张幻灯片", "Last Slide"],
  leave: ["取消选择", "Deselect"],
  insert: ["插入形状", "Insert Shape"],
});

export function turnPage(step: number): void {
  const { master, current } = editor.getState();
  if (!master) goToSlide(current + step);
}

function goToEnd(end: 0 | -1): void {
  const { master, slides } = editor.getState();
  if (!master) goToSlide(end === 0 ? 0 : slides.length - 1);
}

/** The ids of all elements in the entered group, or else on the slide. */
function reachableIds(state: EditorState): string[] {
  const slide = shownSlide(state);
  const group = state.enteredGroupId ? findNode(slide, state.enteredGroupId) : undefined;
  const nodes = group?.type === "group" ? group.children : (slide?.nodes ?? []);
  return nodes.flatMap((node) => (node.decoration ? [] : node.sourceId));
}

/** The empty selection that Escape leaves behind, which `selectNext` knows by its identity. */
const LET_GO: readonly string[] = [];

/**
 * Selects the next element, and after the last one the first. Returns false if there is none, or right after Escape:
 * Tab then leads out of the stage.
 */
export function selectNext(step: 1 | -1): boolean {
  const state = editor.getState();
  const ids = reachableIds(state);
  const at = ids.indexOf(state.selectedIds.at(-1) ?? "");
  const next = state.selectedIds === LET_GO ? undefined : ids.at(at < 0 && step < 0 ? -1 : (at + step) % ids.length);
  select(next ? [next] : []);
  return next !== undefined;
}

export const selectAll: EditorCommand = {
  id: "stage.selectAll",
  label: t.selectAll,
  icon: "selectAll",
  keys: ["Mod+A"],
  run: (state) => selectWithKeys(reachableIds(state)),
};

/** Inserts the chosen shape in the middle of the slide, for people who can't draw it with a pointer. */
const insertChosen: EditorCommand = {
  id: "stage.insertChosen",
  label: t.insert,
  keys: ["Enter"],
  enabled: (state) => canEditSlide(state) && state.tool.kind === "insert",
  run(state) {
    const slide = shownSlide(state);
    editor.setState({ tool: { kind: "select" } });
    return slide && state.tool.kind === "insert" && insertAtCenter(slide, state.tool.shape);
  },
};

/** Goes one step back: it puts the tool down, leaves the group, or deselects everything. */
const leave: EditorCommand = {
  id: "stage.leave",
  label: t.leave,
  keys: ["Escape"],
  enabled: (state) => state.tool.kind !== "select" || hasSelection(state),
  run({ tool, enteredGroupId }) {
    if (tool.kind !== "select") editor.setState({ tool: { kind: "select" } });
    else select(enteredGroupId ? [enteredGroupId] : LET_GO);
  },
};

/** Duplicates the slide itself, if nothing on it is selected. */
const duplicateSlide: EditorCommand = {
  ...duplicateSlides,
  id: "stage.duplicateSlide",
  keys: ["Mod+D"],
  inTextFields: false,
  enabled: (state) => canEditSlide(state) && !hasSelection(state),
};

function page(name: "previous" | "next", step: number, key: string, arrows: readonly string[]): EditorCommand[] {
  const run = () => turnPage(step);
  return [
    { id: `stage.${name}`, label: t[name], keys: [key], run },
    { id: `stage.${name}ByArrow`, label: t[name], keys: arrows, enabled: (state) => !hasSelection(state), run },
  ];
}

export const STAGE_KEYS: readonly EditorCommand[] = [
  selectAll,
  insertChosen,
  editText,
  goToNextText,
  leave,
  ...page("previous", -1, "PageUp", ["ArrowUp", "ArrowLeft"]),
  ...page("next", 1, "PageDown", ["ArrowDown", "ArrowRight"]),
  { id: "stage.first", label: t.first, keys: ["Home", "Mod+Home"], run: () => goToEnd(0) },
  { id: "stage.last", label: t.last, keys: ["End", "Mod+End"], run: () => goToEnd(-1) },
  duplicateSlide,
];
