/** Lets the person choose the files that editors open, checks them and creates new ones. */
import { randomBytes } from "node:crypto";
import { realpath, stat } from "node:fs/promises";
import { basename, dirname, extname, join } from "node:path";
import type { DesktopWindow } from "@quorvel/desktop";
import { writeBytesAtomically } from "../../../../machine/index.ts";
import {
  createBlankPptx,
  ensureLayoutPart,
  openPptx,
  savePptx,
  setSlideLayout,
} from "../../../../pptx-runtime/file/index.ts";
import { successorOf } from "../../../../shared/index.ts";
import type { Editor, EditorFile } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";

const DRAFTS_FOLDER = "pptx-untitled-drafts";

export const DECK_FILTERS = [{ name: "PowerPoint 演示文稿", extensions: ["pptx"] }];

export function isDeckName(path: string): boolean {
  return extname(path).toLowerCase() === ".pptx";
}

/** The file's real path, with all links resolved. */
export async function canonicalDeckPath(path: string, purpose: "opened" | "granted" = "opened"): Promise<string> {
  const real = await realpath(path);
  if (isDeckName(real) && (await stat(real)).isFile()) return real;
  throw new Error(`Only an existing regular .pptx document can be ${purpose}`);
}

export async function pickDeck(host: SlidesHost, owner?: DesktopWindow, defaultPath?: string) {
  const options = { title: "打开 PowerPoint 演示文稿", filters: DECK_FILTERS, defaultPath };
  const [path] = await host.dialogs.showOpenDialog(options, owner);
  if (path === undefined || isDeckName(path)) return path;
  // The picker also takes a name that was typed.
  const message = `“${basename(path)}”不是 .pptx 演示文稿`;
  const detail =
    successorOf(extname(path).slice(1).toLowerCase()) === "pptx"
      ? "请用原来的程序打开它，另存为 .pptx 文件，再来打开。"
      : "这里可以打开 .pptx 文件。工作簿请在“文档”中打开。";
  await host.dialogs.showMessageBox({ type: "warning", message, detail, buttons: ["确定"] }, owner);
  return undefined;
}

/** The path at which a file picker starts: in the deck's folder, or in the default one if the deck has no folder yet. */
export function besideDeck({ file }: Editor, name = ""): string {
  return file.untitled ? basename(name) : join(dirname(file.path), basename(name));
}

/** Describes the file at a path. A draft that is opened by its path still counts as untitled. */
export function editorFileAt(path: string): EditorFile {
  return { path, untitled: isDraftName(basename(path)) && basename(dirname(path)) === DRAFTS_FOLDER };
}

export function isDraftName(fileName: string): boolean {
  return /^untitled-\d+-[0-9a-f]{16}\.pptx$/.test(fileName);
}

export async function writeUntitledDraft(host: SlidesHost): Promise<string> {
  const name = `untitled-${Date.now()}-${randomBytes(8).toString("hex")}.pptx`;
  const path = join(host.options.app.paths.userData, DRAFTS_FOLDER, name);
  await writeBytesAtomically(path, await newDeck());
  return path;
}

/** The content of a new presentation: a title slide with empty placeholders. */
async function newDeck(): Promise<Uint8Array> {
  const opened = await openPptx(await createBlankPptx());
  const [slide] = opened.deck.slides;
  if (slide) setSlideLayout(opened, 0, ensureLayoutPart(opened, slide, "builtin:titleSlide"));
  return savePptx(opened);
}
