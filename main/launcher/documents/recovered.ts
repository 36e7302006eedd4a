/** Opens unsaved work of an earlier run where its person can continue it. */
import type { Launcher } from "../state.ts";
import { threadOfFile } from "./recent.ts";

/**
 * Has the page open the file beside its thread, since the thread's agents would otherwise use the version on disk.
 * Returns whether the file has a thread.
 */
export async function showInThread({ activations }: Launcher, path: string): Promise<boolean> {
  const threadId = await threadOfFile(path);
  if (threadId !== undefined) activations.sendWhenListening({ type: "thread-activation", threadId, path });
  return threadId !== undefined;
}

/**
 * Opens recovered work among the person's own documents. The page is told before and after, so that it doesn't bring
 * back a person who has gone to another page meanwhile.
 */
export async function openAmongOwn(
  { activations }: Launcher,
  kind: "pptx" | "xlsx",
  open: () => Promise<unknown> | undefined,
): Promise<void> {
  const tell = (isUnderWay: boolean) => activations.sendWhenListening({ type: "document-recovery", kind, isUnderWay });
  tell(true);
  try {
    await open();
  } finally {
    tell(false);
  }
}

export async function openRecoveredWorkbook(launcher: Launcher, path?: string): Promise<void> {
  if (path !== undefined && (await showInThread(launcher, path))) return;
  await openAmongOwn(launcher, "xlsx", () => launcher.workbooks?.surfaces.openRecovered(path));
}
