/**
 * Checks which files a lease can open for editing. These are copies that were made for it, and never original files.
 */
import { lstat, readFile, realpath, writeFile } from "node:fs/promises";
import { basename, dirname, isAbsolute, join } from "node:path";
import { liesIn, unlessMissing } from "../../../machine/index.ts";
import { errorCode, isRecord, parsedJson } from "../../../shared/index.ts";
import { createBlankPptx } from "../../file/index.ts";
import { outputScopeError, withinAuthorizedScope } from "../files/authorized-scope.ts";
import type { Lease } from "./records.ts";

/** The folders under the workspace root whose files need no receipt. */
const MANAGED_FOLDERS = ["input", "output"];

function assertCopyPath(path: string): void {
  if (!isAbsolute(path) || !/\.pptx$/i.test(path)) {
    throw new Error("workingPath must be an absolute PPTX output-copy path");
  }
}

/** Checks a copy, and returns its canonical path. */
export async function validateCopy(lease: Lease, workingPath: string, requestId: string): Promise<string> {
  assertCopyPath(workingPath);
  const status = await lstat(workingPath);
  if (!status.isFile() || status.nlink !== 1) throw new Error("Output copy must be an independent regular file");
  const path = await realpath(workingPath);
  if (!withinAuthorizedScope(lease, path)) throw outputScopeError(lease);

  const isManaged = MANAGED_FOLDERS.some((folder) => liesIn(join(lease.workspaceRoot, folder), path));
  const receiptPath = `${path}.copy.json`;
  const receiptStatus = await unlessMissing(lstat(receiptPath));
  if (receiptStatus) {
    if (!receiptStatus.isFile()) throw new Error("Copy receipt must be a regular file");
    const problem = receiptProblem(await readFile(receiptPath, "utf8"), path, isManaged ? undefined : requestId);
    if (problem) throw new Error(`prepare-pptx-copy receipt${problem}`);
    return path;
  }
  const { created } = lease;
  if (isManaged || (created?.workingPath === path && created.requestId === requestId)) return path;
  throw new Error(
    `Missing prepare-pptx-copy receipt at ${receiptPath}; copy the template to this authorized output path again. 也可将 PPTX 放到工作目录 ${join(lease.workspaceRoot, "input")} 下（或 output 目录），再从工作目录打开。`,
  );
}

/** The backend writes the receipt when it copies a template. */
function receiptProblem(text: string, path: string, wantedRequestId: string | undefined): string | undefined {
  const receipt: unknown = parsedJson(text);
  if (!isRecord(receipt)) return " is not valid JSON; copy the template again.";
  const { schemaVersion, workingPath, sourcePath, requestId } = receipt;
  if (schemaVersion !== 1) return ` schemaVersion is ${schemaVersion}; expected 1. Copy the template again.`;
  if (workingPath !== path) return ` workingPath is ${workingPath}; expected ${path}. Copy to this output path again.`;
  if (typeof sourcePath !== "string" || !sourcePath || sourcePath === path) {
    return ` sourcePath is invalid (${sourcePath}); it must name the distinct template source. Copy the template again.`;
  }
  if (typeof requestId !== "string" || !requestId) return " requestId is missing or invalid; copy the template again.";
  if (wantedRequestId === undefined || requestId === wantedRequestId) return undefined;
  return `: 该副本的复制回执 requestId 为 \`${requestId}\`，请用同一 requestId 调用 open_pptx。`;
}

/** Creates a new deck, and returns its canonical path. Undefined if the name is already in use. */
export async function createMissingCopy(lease: Lease, workingPath: string, slideCount?: number) {
  assertCopyPath(workingPath);
  if (await unlessMissing(lstat(workingPath))) return undefined;
  const path = join(await realpath(dirname(workingPath)), basename(workingPath));
  if (!withinAuthorizedScope(lease, path)) throw outputScopeError(lease);
  try {
    await writeFile(path, await createBlankPptx(slideCount), { flag: "wx" });
    return path;
  } catch (error) {
    if (errorCode(error) === "EEXIST") return undefined;
    throw error;
  }
}
