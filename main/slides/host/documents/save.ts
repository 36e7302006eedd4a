/**
 * Saves documents at the person's request. Changes that another program has made to the file are never overwritten
 * without a question.
 */
import { hasLostFolder, isWriteProtected } from "../../../../machine/index.ts";
import { fileNameOf } from "../../../../shared/index.ts";
import { showError } from "../dialogs/error-box.ts";
import { ask, type Question } from "../dialogs/questions.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { accessOf, needsPlace } from "../state/lookups.ts";
import { type SaveAnswer, saveAs, saveIfUnchanged, saveInPlace } from "./save-as.ts";

const FILE_QUESTIONS: Record<"rewritten" | "missing", (name: string) => Question<"in-place" | "copy" | "cancel">> = {
  rewritten: (name) => ({
    type: "warning",
    title: "文件已被其他程序更改",
    message: `“${name}”在打开之后被其他程序更改过。`,
    detail: "可以把这里的内容另存为副本，两份都会保留；也可以用它覆盖文件。",
    choices: [
      ["另存为副本…", "copy"],
      ["覆盖文件", "in-place"],
    ],
    dismissal: ["取消", "cancel"],
  }),
  missing: (name) => ({
    type: "warning",
    title: "找不到原文件",
    message: `“${name}”已被移动或删除。`,
    detail: "是否保存到原来的位置？",
    choices: [
      ["保存到原位置", "in-place"],
      ["另存为…", "copy"],
    ],
    dismissal: ["取消", "cancel"],
  }),
};

/**
 * Tells whether a save needs the person's answer: the deck has no place where it may be written, or another program has
 * changed its file.
 */
export async function needsAnswerToSave(host: SlidesHost, editor: Editor): Promise<boolean> {
  const access = accessOf(host, editor);
  if (access === undefined) return false;
  return (await needsOtherFile(host, editor)) || (await host.workspace.fileCondition(access)) !== "unchanged";
}

/**
 * Whether the person must choose another file. The changes of a conversation's source are saved to its output file
 * without a question.
 */
async function needsOtherFile(host: SlidesHost, editor: Editor): Promise<boolean> {
  const { path } = editor.file;
  if (needsPlace(host, editor)) return true;
  // If the drive doesn't respond, the check of the file reports that.
  return !host.savePolicy.isProtectedSource(path) && (await isWriteProtected(path).catch(() => false));
}

export async function saveForUser(host: SlidesHost, editor: Editor, access: string): Promise<SaveAnswer> {
  const hasChanges = host.workspace.persistenceStatus(access).dirty;
  if (editor.file.untitled) return saveAs(host, editor, access);
  const name = fileNameOf(editor.file.path);
  if (hasChanges && (await needsOtherFile(host, editor)))
    return saveAs(host, editor, access, { title: `“${name}”不能写入原文件，请另存为` });
  const condition = await host.workspace.fileCondition(access);
  if (condition === "unchanged") {
    // Another program may have saved the deck since the first check.
    return (await saveIfUnchanged(host, editor, access)) ?? saveForUser(host, editor, access);
  }
  if (condition === "missing" && (await hasLostFolder(editor.file.path)))
    return saveAs(host, editor, access, { title: `找不到“${name}”原来的文件夹，请另存为` });
  const answer = await ask(host, FILE_QUESTIONS[condition](name), editor.window);
  if (answer === "cancel") return { ok: false };
  return answer === "copy"
    ? saveAs(host, editor, access, { title: `将“${name}”另存为副本` })
    : saveInPlace(host, editor, access);
}

/** Saves before a close. False if the person has cancelled or has been told of a failure. */
export async function saveForClose(host: SlidesHost, editor: Editor): Promise<boolean> {
  const access = accessOf(host, editor);
  if (access === undefined) return true;
  try {
    const answer = await saveForUser(host, editor, access);
    if (!answer.ok && answer.error) throw new Error(answer.error);
    return answer.ok;
  } catch (error) {
    await showError(host, editor.file.untitled ? "无法保存未命名演示文稿" : "无法保存演示文稿", error, editor.window);
    return false;
  }
}
