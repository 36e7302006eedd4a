/** Opens the person's own documents, which belong to no thread. The page finds the new editor by itself. */
import { readFile } from "node:fs/promises";
import { basename, extname } from "node:path";
import type { DesktopData, DesktopPayload } from "../../../shared/desktop/index.ts";
import { CodedError, successorOf, WORKBOOK_EXTENSIONS } from "../../../shared/index.ts";
import type { Launcher } from "../state.ts";

const KINDS = [
  { name: "演示文稿和工作簿", extensions: ["pptx", ...WORKBOOK_EXTENSIONS] },
  { name: "演示文稿", extensions: ["pptx"] },
  { name: "工作簿", extensions: WORKBOOK_EXTENSIONS },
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

export async function pickDocument(launcher: Launcher): Promise<DesktopData<"documents.open">> {
  const { app, mainWindow } = launcher;
  const window = mainWindow.getMainWindow();
  const [path] = await app.dialogs.showOpenDialog({ title: "打开文件", filters: KINDS }, window);
  if (path === undefined) return false;
  const name = basename(path);
  const extension = extname(path).slice(1).toLowerCase();
  if (KINDS.some(({ extensions }) => extensions.includes(extension))) {
    await openDocument(launcher, path);
    return true;
  }
  const successor = successorOf(extension);
  if (successor) {
    const detail = `请用原来的程序打开它，另存为 .${successor} 文件，再来打开。`;
    const message = `“${name}”的格式无法读取`;
    await app.dialogs.showMessageBox({ type: "warning", message, detail, buttons: ["确定"] }, window);
    return false;
  }
  const { button } = await app.dialogs.showMessageBox(
    {
      type: "question",
      message: `“${name}”不能在这里编辑`,
      detail: "这里可以编辑演示文稿（.pptx）和工作簿。其他文件可以放进对话，请助手阅读。",
      buttons: ["放进对话", "取消"],
    },
    window,
  );
  return button === 0 && { name, content: await readFile(path) };
}
