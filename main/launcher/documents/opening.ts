/** Documents of the person's own, which belong to no thread. Each gets an editor, which the page then finds. */
import { extname } from "node:path";
import type { DesktopPayload } from "../../../shared/desktop/index.ts";
import { CodedError } from "../../../shared/index.ts";
import type { Launcher } from "../state.ts";

const KINDS = [
  { name: "演示文稿和工作簿", extensions: ["pptx", "xlsx", "xlsm", "xls", "csv"] },
  { name: "演示文稿", extensions: ["pptx"] },
  { name: "工作簿", extensions: ["xlsx", "xlsm", "xls", "csv"] },
];

function missing(): never {
  throw new CodedError("DOCUMENTS_UNAVAILABLE", "编辑器未能启动，请重新启动 Lumaro 后再试。");
}

export async function createDocument(
  { slides, workbooks }: Launcher,
  { kind }: DesktopPayload<"documents.create">,
): Promise<void> {
  await (kind === "pptx" ? (slides?.createDeck?.() ?? missing()) : (workbooks?.surfaces.openUntitled() ?? missing()));
}

export async function openDocument({ slides, workbooks }: Launcher, path: string): Promise<void> {
  const isDeck = extname(path).toLowerCase() === ".pptx";
  await (isDeck ? (slides?.openDeck(path) ?? missing()) : (workbooks?.surfaces.openChosen(path) ?? missing()));
}

/** Answers false when the person cancels the picker. */
export async function pickDocument(launcher: Launcher): Promise<boolean> {
  const { app, mainWindow } = launcher;
  const [path] = await app.dialogs.showOpenDialog({ title: "打开文件", filters: KINDS }, mainWindow.getMainWindow());
  if (path !== undefined) await openDocument(launcher, path);
  return path !== undefined;
}
