/** Determines the target of a save, and checks that its file is still the one from which the workbook was read. */
import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { realpath, stat } from "node:fs/promises";
import { basename, dirname, extname, join, parse } from "node:path";
import {
  captureDiskStamp,
  type DiskStamp,
  hasLostFolder,
  isRewritten,
  isWriteProtected,
  sameStamp,
  unlessMissing,
  writeObstacle,
} from "../../../machine/index.ts";
import { CodedError } from "../../../shared/index.ts";
import { askInView } from "../recovery/prompts.ts";
import { requireRuntime } from "../state/runtime.ts";
import type { FileSession, SheetsView } from "../state/view.ts";
import { otherViewOf } from "../views/showing.ts";

/** The error of a save that has written nothing. */
export class SaveTargetError extends CodedError<"SAVE_TARGET_REQUIRED" | "EXTERNAL_MODIFICATION"> {}

export interface WriteTarget {
  readonly path: string;
  /** Undefined if the file doesn't exist. */
  readonly expectedStamp?: DiskStamp | undefined;
}

type Choice = WriteTarget | "canceled" | "reload";

export async function digestOfFile(path: string): Promise<string> {
  const digest = createHash("sha256");
  for await (const chunk of createReadStream(path)) digest.update(chunk);
  return digest.digest("hex");
}

/** A workbook with macros keeps them, and needs the extension that allows them. */
function extensionFor(path: string, { hasMacros }: FileSession["file"]): "xlsm" | "xlsx" {
  return hasMacros || extname(path).toLowerCase() === ".xlsm" ? "xlsm" : "xlsx";
}

const FORMATS = { xlsm: "启用宏的 Excel 工作簿", xlsx: "Excel 工作簿" };

export async function chooseTarget(view: SheetsView, session: FileSession): Promise<Choice> {
  const { window } = view;
  const { dialogs, paths } = requireRuntime().options.app;
  const { path = join(paths.documents, session.file.name) } = session.file;
  const { dir, name } = parse(path);
  const extension = extensionFor(path, session.file);
  const filter = { name: FORMATS[extension], extensions: [extension] };
  const isProtected = await isWriteProtected(path);
  // If the person hasn't asked for another file, the title explains why one is needed.
  let title = "另存为";
  if (isProtected) title = `“${basename(path)}”不能写入原文件，请另存为`;
  else if (session.target && (await hasLostFolder(path))) title = `找不到“${basename(path)}”原来的文件夹，请另存为`;
  // The suggested name must not be that of a file that was changed by somebody else, since Enter would replace it.
  const defaultPath =
    isProtected || (await isOvertaken(session))
      ? (await targetBeside(path, session.file)).path
      : join(dir, `${name}.${extension}`);
  for (;;) {
    const chosen = await dialogs.showSaveDialog({ title, defaultPath, filters: [filter] }, window);
    if (chosen === undefined) return "canceled";
    // The real path is also used for new files.
    const target = (await unlessMissing(realpath(chosen))) ?? join(await realpath(dirname(chosen)), basename(chosen));
    if (!otherViewOf(target, view))
      return { path: target, expectedStamp: await unlessMissing(captureDiskStamp(target)) };
    const message = `“${basename(target)}”已经打开。请先关闭它，或换一个文件名。`;
    await dialogs.showMessageBox({ type: "warning", title: "无法另存为", message, buttons: ["确定"] }, window);
  }
}

async function isOvertaken({ target }: FileSession): Promise<boolean> {
  if (!target?.stamp) return false;
  const stamp = await unlessMissing(captureDiskStamp(target.path));
  return stamp !== undefined && isRewritten(target.stamp, stamp);
}

/** Finds a free name beside a file that can't be replaced, such as an imported one. */
export async function targetBeside(path: string, file: FileSession["file"]): Promise<WriteTarget> {
  const { dir, name } = parse(path);
  for (let count = 0; ; count++) {
    const free = join(dir, `${name}${count > 0 ? ` (${count})` : ""}.${extensionFor(path, file)}`);
    if (!(await unlessMissing(captureDiskStamp(free)))) return { path: free };
  }
}

/**
 * Whether the file no longer exists, so that the open workbook is the only copy, even if it has no changes. A drive that
 * fails, as without the office's network, counts as gone, so that it doesn't prevent a close or a quit.
 */
export async function hasLostFile({ bound }: SheetsView): Promise<boolean> {
  if (!bound?.target) return false;
  const found = stat(bound.target.path).catch((error) => writeObstacle(error) === "PERMISSION_DENIED");
  return (await found) === false;
}

/** The file of the workbook. If another program has changed it, the person is asked before it is replaced. */
export async function currentTarget(
  view: SheetsView,
  session: FileSession,
  { asks, expectedDigest }: { readonly asks: boolean; readonly expectedDigest?: string | null | undefined },
): Promise<Choice> {
  const { target } = session;
  if (!target) throw new SaveTargetError("SAVE_TARGET_REQUIRED", "The workbook has no file that it can be saved to");
  const { path } = target;
  if (asks && (await isWriteProtected(path))) return chooseTarget(view, session);
  const stamp = await unlessMissing(captureDiskStamp(path));
  if (stamp) {
    if (target.stamp && sameStamp(stamp, target.stamp)) return { path, expectedStamp: stamp };
    const digest = await digestOfFile(path);
    if (digest === target.digest || digest === expectedDigest) return { path, expectedStamp: stamp };
  }
  if (!asks)
    throw new SaveTargetError("EXTERNAL_MODIFICATION", "EXTERNAL_MODIFICATION: the file has been changed or removed");
  const kind = { kind: "save-conflict", fileName: basename(path) } as const;
  if (!stamp) {
    if (await hasLostFolder(path)) return chooseTarget(view, session);
    const restores = await askInView(view, {
      ...kind,
      title: "找不到原文件",
      body: "此工作簿的文件已被移动或删除。是否保存到原来的位置？",
      restoreLabel: "保存到原位置",
      discardLabel: "另存为…",
      savedAtMs: Date.now(),
    });
    if (restores === null) return "canceled";
    return restores ? { path } : chooseTarget(view, session);
  }
  const replaces = await askInView(view, {
    ...kind,
    title: "文件已被其他程序更改",
    body: "可以把这里的内容另存为副本，两份都会保留；也可以用它覆盖文件，或者放弃你的更改并重新加载文件。",
    copyLabel: "另存为副本…",
    restoreLabel: "覆盖文件",
    discardLabel: "重新加载",
    savedAtMs: Number(BigInt(stamp.mtimeNs) / 1_000_000n),
  });
  if (replaces === null) return "canceled";
  return replaces ? { path, expectedStamp: stamp } : "reload";
}
