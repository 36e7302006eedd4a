/** Copies a thread's file to a place that the person chooses, since people don't look into the threads' folders. */
import { copyFile } from "node:fs/promises";
import { basename, extname } from "node:path";
import type { Launcher } from "../state.ts";
import { fileOfThread } from "./recent.ts";

/** Saves a copy. False if the person cancels the picker. */
export async function saveCopy({ app, mainWindow }: Launcher, named: string): Promise<boolean> {
  const path = await fileOfThread(named);
  if (path === undefined) throw new Error("文件已被移动或删除。");
  const extension = extname(path).slice(1);
  const filters = extension ? [{ name: `${extension.toUpperCase()} 文件`, extensions: [extension] }] : [];
  const options = { title: "另存为", defaultPath: basename(path), filters };
  const target = await app.dialogs.showSaveDialog(options, mainWindow.getMainWindow());
  if (target !== undefined) await copyFile(path, target);
  return target !== undefined;
}
