import * as crypto from "node:crypto";
import { dirname } from "node:path";
import { type Thread, UPLOAD_PREFIX } from "../../shared/conversation/index.ts";
import { isOneOf, isWorkbookPath } from "../../shared/index.ts";
import {
  issuePptxArtifactAttestation,
  issueXlsxArtifactAttestation,
  type OfficeArtifact,
} from "../../shared/office-tokens/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { extensionOf, pathFrom, reachFile } from "../files/index.ts";
import { LOCAL_USER_ID } from "../login/index.ts";

/**
 * Attests a presentation. The project comes from the thread, so a page can't have a thread's saves published to another
 * one.
 */
export async function attestPresentation(backend: Backend, thread: Thread, path: string): Promise<string> {
  const { processToken } = backend.settings.slidesServer ?? refuse("NO_SLIDES_EDITOR");
  const { path: filePath } = await reachFile(backend, { path, projectPath: thread.projectPath });
  if (extensionOf(filePath) !== "pptx") refuse("NOT_A_PRESENTATION");
  const place = placeOf(thread, filePath, path.startsWith(UPLOAD_PREFIX));
  return issuePptxArtifactAttestation(crypto, processToken, { filePath, userId: LOCAL_USER_ID, ...place });
}

/**
 * Attests a workbook, which then belongs to the thread. An uploaded file is in a separate folder outside its project.
 */
export async function attestWorkbook(backend: Backend, thread: Thread, path: string): Promise<string> {
  const { processToken } = backend.settings.workbookServer ?? refuse("NO_WORKBOOK_EDITOR");
  const { path: filePath } = await reachFile(backend, { path, projectPath: thread.projectPath });
  if (!isWorkbookPath(filePath)) refuse("NOT_A_WORKBOOK");
  const projectPath = path.startsWith(UPLOAD_PREFIX) ? dirname(filePath) : thread.projectPath;
  const artifact = { filePath, projectPath, userId: LOCAL_USER_ID, threadId: thread.id };
  return issueXlsxArtifactAttestation(crypto, processToken, artifact);
}

function placeOf(
  { id: threadId, projectPath }: Thread,
  filePath: string,
  isUpload: boolean,
): Omit<OfficeArtifact, "filePath" | "userId"> {
  const saves = { threadId, saveWorkspacePath: projectPath };
  if (isUpload) return { ...saves, projectPath: dirname(filePath), sourceRole: "upload" };
  const [sourceRole] = pathFrom(projectPath, filePath).split("/");
  return isOneOf(sourceRole, ["input", "output"]) ? { ...saves, projectPath, sourceRole } : { projectPath };
}
