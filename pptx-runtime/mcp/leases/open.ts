/** Makes the host show a working copy in an editor, and binds the lease to it. */
import { realpath } from "node:fs/promises";
import { compact } from "../../../shared/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import { bindCopy, notifyActivity, readBoundDocument } from "./bound-document.ts";
import type { Lease, Leases, OpenResult } from "./records.ts";
import { createMissingCopy, validateCopy } from "./working-copy.ts";

export interface OpenRequest {
  readonly workingPath: string;
  readonly requestId: string;
  readonly createIfMissing?: boolean;
  readonly slideCount?: number;
}

const ALREADY_BOUND = "A document is already bound; use switch_file to save it and change targets";

export async function openCopy(leases: Leases, lease: Lease, request: OpenRequest): Promise<OpenResult> {
  if (lease.bound?.pending) throw new Error("PPT_SWITCH_PENDING: retry switch_file until the editor is ready");
  const key = JSON.stringify([request.workingPath, request.requestId]);
  if (lease.opening && lease.opening.key !== key) {
    throw new Error("Another output copy is still opening for this invocation");
  }
  lease.opening ??= { key, result: open(leases, lease, request).finally(() => delete lease.opening) };
  return lease.opening.result;
}

async function open(leases: Leases, lease: Lease, request: OpenRequest): Promise<OpenResult> {
  const current = readBoundDocument(leases, lease);
  if (current) return reopen(lease, current, request);

  const { requestId, createIfMissing, slideCount } = request;
  const createdPath = createIfMissing ? await createMissingCopy(lease, request.workingPath, slideCount) : undefined;
  const workingPath = createdPath ?? (await validateCopy(lease, request.workingPath, requestId));
  if (createdPath) lease.created = { workingPath, requestId };
  if (lease.bound) throw new Error(ALREADY_BOUND);

  const { threadId, workspaceRoot } = lease;
  const context = compact({ threadId, workspaceRoot, ...(createdPath && { createIfMissing, slideCount }) });
  const copy = await leases.openPptxCopy(workingPath, context);
  if (copy.workingPath !== workingPath) throw new Error("Editor opened a different path");
  const refusal = "Opened document changed or invocation expired while opening";
  const { capability, bindingId, documentId, revision } = await bindCopy(leases, lease, copy, refusal);
  const opened = { ...copy, requestId };
  lease.bound = { capability, bindingId, opened, switches: new Map(), pending: false, changed: false };
  notifyActivity(leases, copy.sourceAccessToken);
  return { status: "ready", workingPath, surface: copy.surface, documentId, revision, reused: false };
}

/** Answers a repeated request. Undefined unless it is exactly the one that has opened the document. */
async function reopen(lease: Lease, current: DeckSnapshot, request: OpenRequest): Promise<OpenResult> {
  const opened = lease.bound?.opened;
  if (!opened) {
    const named = current.workingPath ? `：${current.workingPath}` : "";
    throw new Error(
      `${ALREADY_BOUND}. 当前会话已绑定文档${named}，请直接使用 switch_file 切换目标，无需再复制副本或调用 open_pptx。`,
    );
  }
  const path = await realpath(request.workingPath).catch(() => undefined);
  const isAnother = path === undefined ? request.createIfMissing : path !== opened.workingPath;
  if (isAnother || request.requestId !== opened.requestId) {
    throw new Error("This invocation already opened another copy; use switch_file to change targets");
  }
  const target = await validateCopy(lease, request.workingPath, request.requestId);
  const { documentId, revision, workingPath = target } = current;
  if (documentId !== opened.documentId) throw new Error("Opened document identity changed");
  return { status: "ready", workingPath, surface: opened.surface, documentId, revision, reused: true };
}
