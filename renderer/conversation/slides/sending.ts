import { ended, fileNameOf, isAbsolutePath, toProjectRelativePath } from "../../../shared/index.ts";
import type { SurfaceHandle } from "../../../shared/surfaces/index.ts";
import { messageAgain, type OutgoingMessage, type SendOutcome, trySending, untilEditorsOpen } from "../chat/index.ts";
import { findThread } from "../threads/index.ts";
import { deckPathOf, findDeckTab, isOwnDeck, lastDeckPath, shownDeckTab } from "./deck-tabs.ts";
import { control, residentHandle } from "./surface-control.ts";

/**
 * Sends a message about a presentation. Meanwhile, its editor isn't closed to free memory. After that, the backend
 * keeps it open.
 */
export async function sendForSurface(
  threadId: string,
  surface: SurfaceHandle,
  message: OutgoingMessage,
): Promise<SendOutcome> {
  const reservation = { kind: "reserve-send", surface, ownerKey: crypto.randomUUID() } as const;
  try {
    await control({ ...reservation, active: true });
  } catch {
    // The editor was closed just now, or isn't ready yet. The agent can open the file itself.
    return trySending(threadId, message);
  }
  try {
    const isOwn = isOwnDeck(surface.surfaceId) || isOriginal(threadId, surface.surfaceId);
    const pptxFileName = fileNameOf(deckPathOf(surface.surfaceId) ?? "") || undefined;
    const about = { pptxSurface: surface, pptxFileName, ...(isOwn && { pptxIsOwnFile: true }) };
    return await trySending(threadId, { ...message, ...about });
  } finally {
    void ended(control({ ...reservation, active: false }));
  }
}

/**
 * Tells whether a file in the person's own folder belongs to the person. Presentations that agents have created or
 * copied are only in `input` and `output`.
 */
function isOriginal(threadId: string, surfaceId: string): boolean {
  const { isOwnFolder, projectPath } = findThread(threadId) ?? {};
  const path = toProjectRelativePath(deckPathOf(surfaceId) ?? "", projectPath);
  return isOwnFolder === true && !/^(input|output)\//.test(path ?? "");
}

/** The path of the presentation that was last visible, if it is outside the folders in which agents work. */
function ownDeckPath(threadId: string): string | undefined {
  const path = lastDeckPath(threadId);
  if (!path || !isAbsolutePath(path)) return undefined;
  const place = toProjectRelativePath(path, findThread(threadId)?.projectPath);
  return place === undefined || !/^(input|output)\//.test(place) ? path : undefined;
}

/**
 * Sends a message like `sendThreadMessage`, together with the presentation that it is about: the message's own, or else
 * the one in the panel. A file that the agent couldn't open itself is included even if its tab isn't in front.
 */
export async function sendBesideDeck(threadId: string, message: OutgoingMessage): Promise<boolean> {
  await untilEditorsOpen(threadId, message);
  const pptxOwnPath = ownDeckPath(threadId);
  const tab = shownDeckTab(threadId) ?? (pptxOwnPath ? findDeckTab(threadId, pptxOwnPath) : undefined);
  const surface = residentHandle(message.pptxSurface?.surfaceId ?? tab?.surfaceId);
  const sending = surface
    ? sendForSurface(threadId, surface, message)
    : trySending(threadId, { ...message, ...(pptxOwnPath && { pptxOwnPath }) });
  return (await sending) === "accepted";
}

/** Sends the question again whose answer has failed. */
export async function askAgain(threadId: string, answerId: string): Promise<void> {
  const message = messageAgain(threadId, answerId);
  if (message) await sendBesideDeck(threadId, message);
}
