/** Answers the requests of the main process to the editor. */
import type { MenuCommand, RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { isOneOf } from "../../../shared/index.ts";
import { Dialog, defineMessages, isAvailable, isTextField, showDialog, textIn } from "../../ui-kit/index.ts";
import { followTiming } from "../animations/index.ts";
import { followPastes } from "../clipboard/index.ts";
import { followThemeInUse } from "../design/index.ts";
import { slideToCanvas, syncDocumentFonts } from "../drawing/index.ts";
import { api, editor, reportFailure, runtime, showReason } from "../editor/index.ts";
import { followAutoSave } from "../files/autosave.ts";
import { saveDocument } from "../files/saving.ts";
import { stepInField } from "../history/commands.ts";
import { followMasterEdits } from "../master/index.ts";
import { holdCommand } from "../text/index.ts";
import { followStructure } from "../whole-slides/index.ts";
import { followAiEditing } from "./ai-editing-overlay.tsx";
import { MENU_COMMANDS } from "./layout.ts";

const t = defineMessages({
  title: ["任务仍在使用此演示文稿", "A task is still using this presentation"],
  message: ["现在关闭，任务将无法继续编辑它。", "If you close it now, the task can no longer edit it."],
  close: ["仍要关闭", "Close anyway"],
  keep: ["保持打开", "Keep open"],
});

/** Answers the main process's requests, for the life of the page. */
export function serveHost(): void {
  followAutoSave();
  followAiEditing();
  followStructure();
  followMasterEdits();
  followThemeInUse();
  followPastes();
  followTiming();
  api.onMenuCommand((name) => void runMenuCommand(name).catch(reportFailure));
  api.onCloseSaveRequest(async () => api.reportCloseSaveResult(await saveDocument(true).catch(() => false)));
  runtime.onSnapshotSlide(snapshot);
  runtime.onTaskCloseDialog(showTaskCloseDialog);
  editor.subscribe(({ documentKey }, previous) => documentKey !== previous.documentKey && void syncDocumentFonts());
}

async function runMenuCommand(name: MenuCommand): Promise<unknown> {
  if (isTextField(document.activeElement)) {
    const isOfField = isOneOf(name, ["cut", "copy", "paste", "undo", "redo"]);
    if (isOfField && holdCommand(() => void runMenuCommand(name).catch(reportFailure))) return;
    if (isOneOf(name, ["cut", "copy", "paste"])) return api.nativeClipboard(name);
    if (isOneOf(name, ["undo", "redo"])) return stepInField(name);
  }
  const command = MENU_COMMANDS[name];
  const state = editor.getState();
  if (!command || document.querySelector("[data-ui-dialog]")) return;
  if (isAvailable(command, state)) return command.run(state);
  const { whyUnavailable } = command;
  if (whyUnavailable) showReason(textIn(whyUnavailable, state));
}

async function snapshot(slide: RenderSlide) {
  const canvas = await slideToCanvas(slide, 1);
  const [, pngBase64 = ""] = canvas.toDataURL("image/png").split(",");
  return { pngBase64, width: canvas.width, height: canvas.height };
}

let hideTaskCloseDialog: (() => void) | undefined;

function showTaskCloseDialog(requestId: string | null): void {
  hideTaskCloseDialog?.();
  if (requestId === null) return;
  void showDialog((close) => {
    hideTaskCloseDialog = close;
    const choose = (action: "confirm" | "cancel") => () => {
      close();
      runtime.chooseTaskCloseDialog(requestId, action);
    };
    return (
      <Dialog
        role="alertdialog"
        danger
        title={t.title()}
        description={t.message()}
        submitLabel={t.close()}
        cancelLabel={t.keep()}
        onSubmit={choose("confirm")}
        onClose={choose("cancel")}
      />
    );
  });
}
