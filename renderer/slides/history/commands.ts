import { errorCode, isOneOf } from "../../../shared/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import { api, type EditorCommand, editor, settle } from "../editor/index.ts";
import { outsideMasterView } from "../master/index.ts";

const t = defineMessages({
  undo: ["撤销", "Undo"],
  redo: ["重做", "Redo"],
  nothingToUndo: ["没有可撤销的操作", "Nothing to undo"],
  nothingToRedo: ["没有可重做的操作", "Nothing to redo"],
});

/** What is being typed becomes a step of its own first; the slides follow as an event. */
async function step(direction: "undo" | "redo"): Promise<void> {
  await settle();
  editor.setState({ editing: null, editingCell: null });
  try {
    await outsideMasterView(() => api[direction]());
  } catch (error) {
    // A key that is held down repeats faster than the page learns that the history has ended.
    if (!isOneOf(errorCode(error), ["UNDO_EMPTY", "REDO_EMPTY"])) throw error;
  }
}

export const undo: EditorCommand = {
  id: "history.undo",
  label: t.undo,
  icon: "undo",
  keys: ["Mod+Z"],
  enabled: (state) => state.canUndo,
  whyUnavailable: t.nothingToUndo,
  run: () => step("undo"),
};

export const redo: EditorCommand = {
  id: "history.redo",
  label: t.redo,
  icon: "redo",
  keys: ["Mod+Y", "Mod+Shift+Z"],
  enabled: (state) => state.canRedo,
  whyUnavailable: t.nothingToRedo,
  run: () => step("redo"),
};
