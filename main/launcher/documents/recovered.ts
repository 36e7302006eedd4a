/** Unsaved work of an earlier run is opened where its person goes on with it. */
import type { Launcher } from "../state.ts";
import { threadOfFile } from "./recent.ts";

/**
 * Has the page open the file beside its conversation, whose agents and panel would otherwise take up the one on disk.
 * Returns whether it has a conversation.
 */
export async function showInThread({ activations }: Launcher, path: string): Promise<boolean> {
  const threadId = await threadOfFile(path);
  if (threadId !== undefined) activations.sendWhenListening({ type: "thread-activation", threadId, path });
  return threadId !== undefined;
}

/** The page then doesn't fetch somebody back who has gone elsewhere meanwhile. */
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
