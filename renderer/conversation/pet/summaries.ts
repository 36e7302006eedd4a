/** Summarises the threads for the desktop pet. */
import { opensExchange, type Thread } from "../../../shared/conversation/index.ts";
import type { DesktopPetFile, DesktopPetProgress, DesktopPetTaskItem } from "../../../shared/desktop/index.ts";
import { isSamePath, resolveInProject } from "../../../shared/index.ts";
import type { ThreadState } from "../chat/index.ts";
import { collectGeneratedFiles } from "../files/index.ts";
import { threadTitle } from "../threads/index.ts";
import type { SizeOf } from "./file-sizes.ts";

type StateOf = (threadId: string) => ThreadState | undefined;

const MAX_FILES = 20;

/** The progress of the plan in the running reply that began last. */
export function latestTaskProgress(threads: readonly Thread[], stateOf: StateOf): DesktopPetProgress | null {
  const plans = threads.flatMap(({ id, runStatus }) => {
    const reply =
      runStatus === "running" ? stateOf(id)?.messages.findLast(({ type }) => type === "assistant") : undefined;
    const tasks = reply?.isStreaming && reply.extra?.taskProgress?.tasks;
    return tasks && tasks.length > 0 ? { threadId: id, tasks, startedAt: reply.timestamp } : [];
  });
  const [latest] = plans.toSorted((one, other) => other.startedAt - one.startedAt);
  if (!latest) return null;
  const completedCount = latest.tasks.filter(({ status }) => status === "completed").length;
  return { threadId: latest.threadId, completedCount, totalCount: latest.tasks.length };
}

/**
 * The threads whose last turn has ended, the latest first. Those that the person has seen are left out. `leftAt` is
 * when they last left the window: since then, even the open thread may have continued unseen.
 */
export function petTaskSummaries(
  threads: readonly Thread[],
  stateOf: StateOf,
  leftAt: number,
  sizeOf?: SizeOf,
): DesktopPetTaskItem[] {
  return threads
    .filter(({ runStatus, deletedAt, unreadCount, lastActiveAt }) => {
      const hasEnded = runStatus === "executing" || runStatus === "error";
      return hasEnded && deletedAt === undefined && (unreadCount > 0 || lastActiveAt >= leftAt);
    })
    .toSorted((one, other) => other.lastActiveAt - one.lastActiveAt)
    .map((thread) => {
      const files = lastTurnFiles(stateOf(thread.id), thread.projectPath, sizeOf);
      return {
        threadId: thread.id,
        title: threadTitle(thread),
        status: thread.runStatus === "error" ? "error" : "completed",
        ...(files.length > 0 && { files }),
      };
    });
}

/** The files that were delivered in reply to the last question. */
export function lastTurnFiles(
  state: ThreadState | undefined,
  projectPath: string,
  sizeOf: SizeOf = () => undefined,
): DesktopPetFile[] {
  const messages = state?.messages ?? [];
  const turn = messages.slice(messages.findLastIndex(opensExchange) + 1);
  const files: DesktopPetFile[] = [];
  for (const { name, kind, path, pptPagesDir, fallbackGeneratedAt } of collectGeneratedFiles(turn, projectPath)) {
    const resolved = pptPagesDir ? undefined : resolveInProject(path, projectPath);
    if (!resolved || files.some((file) => isSamePath(file.path, resolved))) continue;
    files.push({ name, path: resolved, kind, sizeBytes: sizeOf(resolved, fallbackGeneratedAt) });
    if (files.length === MAX_FILES) break;
  }
  return files;
}

/** When the person last sent a message, in any thread that the page follows. */
export function lastSentAt(threads: readonly Thread[], stateOf: StateOf): number {
  const sent = threads.map(({ id }) => {
    const message = stateOf(id)?.messages.findLast(({ type, extra }) => type === "user" && !extra?.scheduledTask);
    return message?.timestamp ?? 0;
  });
  return Math.max(0, ...sent);
}
