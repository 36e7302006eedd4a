/** Changes workbook files of the person, so that they open with the add-in's task pane. */
import { open, readFile, realpath } from "node:fs/promises";
import { captureDiskStamp, FileReplaceGuard, withOpenFile } from "../machine/index.ts";
import { extensionOf } from "../ooxml/index.ts";
import { errorMessage } from "../shared/index.ts";
import { type ManifestIdentity, readManifestIdentity } from "./manifest.ts";
import { applyPaneVisibility } from "./task-pane.ts";
import type { AppendLog } from "./tools.ts";
import { openWorkbookPackage, packWorkbook } from "./workbook-package.ts";

interface InjectionResult {
  /** The workbooks that open the task pane, including those that already did before. */
  readonly injectedPaths: string[];
  readonly skippedPaths: string[];
}

const HANDLED_EXTENSIONS = new Set(["xlsx", "xlsm", "xltx"]);

/**
 * Must be called after Excel has closed the workbooks. One that is still open is skipped. Throws an error only for an
 * invalid manifest.
 */
export async function injectTaskPaneAutoOpen(
  workbookPaths: readonly string[],
  manifestPath: string,
  appendLog: AppendLog,
): Promise<InjectionResult> {
  const addin = readManifestIdentity(await readFile(manifestPath, "utf8"));
  const result: InjectionResult = { injectedPaths: [], skippedPaths: [] };
  for (const path of workbookPaths) {
    if (classifySkippable(path)) {
      result.skippedPaths.push(path);
      continue;
    }
    try {
      const changed = await injectInto(path, addin);
      appendLog(`[office-addin] Task-pane auto-open ${changed ? "injected" : "already enabled"}: ${path}`);
      result.injectedPaths.push(path);
    } catch (error) {
      appendLog(`[office-addin] Task-pane injection skipped (${errorMessage(error)}): ${path}`);
      result.skippedPaths.push(path);
    }
  }
  return result;
}

function classifySkippable(path: string): boolean {
  return /^https?:\/\//i.test(path) || !HANDLED_EXTENSIONS.has(extensionOf(path));
}

async function injectInto(path: string, addin: ManifestIdentity): Promise<boolean> {
  const targetPath = await realpath(path);
  const expectedStamp = await captureDiskStamp(targetPath);
  // The file is opened for writing. This fails if it is read-only or open in Excel.
  const workbook = openWorkbookPackage(await withOpenFile(open(targetPath, "r+"), (file) => file.readFile()));
  if (!applyPaneVisibility(workbook, addin)) return false;
  const replacing = new FileReplaceGuard();
  const bytes = await packWorkbook(workbook);
  await replacing.commit(await replacing.prepare({ targetPath, expectedStamp, bytes }));
  return true;
}
