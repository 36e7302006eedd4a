/**
 * Binds threads to workbooks. A thread works on one workbook at a time, and a workbook belongs to one thread until
 * another one opens its file.
 */
import { isXlsxRuntimeIdentity } from "../../../../shared/workbook/index.ts";
import type { HostedEditorIdentity } from "../../../editor-surface/index.ts";
import { touch } from "../reclaim/activity.ts";
import type { WorkbookHost } from "../state/host.ts";
import { assertWritable, requireHosted, type XlsxHostedWorkbook } from "../state/hosted.ts";

/** Binds a thread to a workbook. The thread still owns its earlier one, and can return to it. */
export function bindAgentThread(host: WorkbookHost, threadId: string, identity: HostedEditorIdentity): void {
  if (!isXlsxRuntimeIdentity(threadId)) throw new TypeError("Xlsx thread binding is malformed");
  const hosted = requireHosted(host, identity);
  assertWritable(host, hosted);
  const { threadBindings } = host.agents;
  const { handle } = hosted.identity;
  const others = [...threadBindings].filter(([thread, bound]) => bound === handle && thread !== threadId);
  const { ownerThreadId: previous } = hosted;
  if (others.length > 0 || (previous ?? threadId) !== threadId)
    throw new Error("Xlsx workbook already has a thread binding");

  hosted.ownerThreadId = threadId;
  try {
    host.options.onThreadBound?.({ identity: { ...identity }, host: hosted.host, threadId });
  } catch (error) {
    hosted.ownerThreadId = previous;
    throw error;
  }
  threadBindings.set(threadId, handle);
  if (previous !== threadId) touch(host, hosted);
}

/** Takes a workbook from its thread, whose agents no longer reach it, and gives it to another one, or to none. */
export function giveToThread({ agents }: WorkbookHost, hosted: XlsxHostedWorkbook, threadId: string | undefined): void {
  const { handle } = hosted.identity;
  for (const [thread, bound] of agents.threadBindings) if (bound === handle) agents.threadBindings.delete(thread);
  hosted.ownerThreadId = threadId;
}

export function bindAgentThreadToHost(host: WorkbookHost, threadId: string, hostKey: string): void {
  const [hosted, another] = [...host.hosted.values()].filter((each) => each.host === hostKey);
  if (!hosted || another) throw new Error("Xlsx desktop surface binding is ambiguous");
  bindAgentThread(host, threadId, hosted.identity);
}

/** Directs a thread's agents to the workbook that the person has brought to the front. */
export function activateThreadBinding(host: WorkbookHost, identity: HostedEditorIdentity): void {
  const hosted = requireHosted(host, identity);
  assertWritable(host, hosted);
  if (hosted.ownerThreadId !== undefined) bindAgentThread(host, hosted.ownerThreadId, identity);
}

export function getHostedOwnerThread(host: WorkbookHost, identity: HostedEditorIdentity): string | undefined {
  const { accessClosed, ownerThreadId } = requireHosted(host, identity);
  return accessClosed ? undefined : ownerThreadId;
}
