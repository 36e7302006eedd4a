import { defineMessages } from "../../ui-kit/index.ts";
import { type EditorCommand, editor } from "../editor/index.ts";

const t = defineMessages({ notes: ["备注", "Notes"] });

export const toggleNotes: EditorCommand = {
  id: "view.notes",
  label: t.notes,
  icon: "notes",
  enabled: (state) => !state.master,
  checked: (state) => state.showsNotes,
  run: (state) => editor.setState({ showsNotes: !state.showsNotes }),
};
