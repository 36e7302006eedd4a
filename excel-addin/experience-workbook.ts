/** Creates an empty workbook that opens with the add-in's task pane. */
import { randomUUID } from "node:crypto";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { blankWorkbook } from "../xlsx-runtime/file/index.ts";
import { readManifestIdentity } from "./manifest.ts";
import { applyPaneVisibility } from "./task-pane.ts";
import { openWorkbookPackage, packWorkbook } from "./workbook-package.ts";

/** The beginning of the file's name, by which the PowerShell scripts recognise these workbooks. */
const EXPERIENCE_WORKBOOK_NAME = "Lumaro Excel Experience-";

/** A new file is created each time, because the person may have edited the last one. */
export async function createExcelExperienceWorkbook(manifestPath: string): Promise<string> {
  const addin = readManifestIdentity(await readFile(manifestPath, "utf8"));
  const workbook = openWorkbookPackage(await blankWorkbook());
  applyPaneVisibility(workbook, addin);
  const folder = join(tmpdir(), "Lumaro");
  await mkdir(folder, { recursive: true });
  const path = join(folder, `${EXPERIENCE_WORKBOOK_NAME}${randomUUID().slice(0, 8)}.xlsx`);
  await writeFile(path, await packWorkbook(workbook), { flag: "wx" });
  return path;
}
