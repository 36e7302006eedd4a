/** The switch for AutoSave. Both the preference and the saving are the application's. */
import { defineMessages, toast } from "../../ui-kit/index.ts";
import { type EditorCommand, editor, reportFailure, runtime } from "../editor/index.ts";
import { saveAs } from "./saving.ts";

const t = defineMessages({
  autoSave: ["自动保存", "AutoSave"],
  fileGone: [
    "文件已被其他程序移动、删除或修改，自动保存已暂停。你的更改仍在，可另存为新文件。",
    "Another program moved, deleted or changed the file, so AutoSave has paused. Your changes are still here, and can be saved as a new file.",
  ],
  unsafe: [
    "无法安全写入此文件，自动保存已暂停。你的更改仍在，可另存为新文件。",
    "This file cannot be written safely, so AutoSave has paused. Your changes are still here, and can be saved as a new file.",
  ],
  noSpace: [
    "磁盘空间不足，自动保存没有成功。腾出空间后会自动重试；也可以另存到别的磁盘。",
    "The disk is full, so AutoSave has not worked. It tries again by itself once there is room; you can also save to another disk.",
  ],
  notWritten: [
    "此文件现在不能写入，自动保存没有成功，稍后会重试。你的更改仍在，可另存为新文件。",
    "This file cannot be written now, so AutoSave has not worked, and will try again. Your changes are still here, and can be saved as a new file.",
  ],
  saveAs: ["另存为", "Save As"],
  earlier: ["另存自动保存前的版本…", "Save the Version Before AutoSave…"],
  noEarlier: ["自动保存还没有改动过这个文件", "AutoSave has not changed this file"],
  earlierSaved: ["已另存自动保存前的版本", "The version before AutoSave is saved"],
});

const MESSAGES: Readonly<Record<string, () => string>> = {
  EXTERNAL_MODIFICATION: t.fileGone,
  NO_SPACE: t.noSpace,
  PERMISSION_DENIED: t.notWritten,
  PATH_UNAVAILABLE: t.notWritten,
  PERSISTENCE_FAILED: t.notWritten,
};

export function followAutoSave(): void {
  let forget = () => {};
  editor.setState({ autoSave: runtime.initialAutoSaveEnabled });
  runtime.onAutoSavePreference((autoSave) => editor.setState({ autoSave }));
  runtime.onAutosaveConflict(({ code }) => {
    const message = (MESSAGES[code] ?? t.unsafe)();
    forget();
    const run = () => Promise.resolve(saveAs.run(editor.getState())).catch(reportFailure);
    forget = toast(message, { tone: "warning", duration: 0, action: { label: t.saveAs(), run } });
  });
  // The warning is obsolete once everything has been saved.
  editor.subscribe(({ dirty }, before) => !dirty && before.dirty && forget());
}

export const saveEarlierVersion: EditorCommand = {
  id: "file.earlierVersion",
  label: t.earlier,
  icon: "history",
  async run() {
    const outcome = await runtime.saveEarlierVersion();
    if (outcome === "none") toast(t.noEarlier());
    if (outcome === "saved") toast(t.earlierSaved(), { tone: "success" });
  },
};

export const autoSave: EditorCommand = {
  id: "file.autoSave",
  label: t.autoSave,
  checked: (state) => state.autoSave,
  async run(state) {
    const { preferenceVersion } = await runtime.getUiPreferences();
    await runtime.setUiPreference({ key: "autosave", value: !state.autoSave, preferenceVersion });
    editor.setState({ autoSave: (await runtime.getUiPreferences()).autosave });
  },
};
