import { ended } from "../../../shared/index.ts";
import type { SurfaceHandle } from "../../../shared/surfaces/index.ts";
import { type OutgoingMessage, type SendOutcome, trySending } from "../chat/index.ts";
import { shownDeckTab } from "./deck-tabs.ts";
import { control, residentHandle } from "./surface-control.ts";

/** The surface is not reclaimed while the message is on its way; from then on the backend speaks for it. */
export async function sendForSurface(
  threadId: string,
  surface: SurfaceHandle,
  message: OutgoingMessage,
): Promise<SendOutcome> {
  const reservation = { kind: "reserve-send", surface, ownerKey: crypto.randomUUID() } as const;
  try {
    await control({ ...reservation, active: true });
  } catch {
    // It has just gone or is not ready, and the agent can open the file by itself.
    return trySending(threadId, message);
  }
  try {
    return await trySending(threadId, { ...message, pptxSurface: surface });
  } finally {
    void ended(control({ ...reservation, active: false }));
  }
}

/** As `sendThreadMessage`. The agent begins at the presentation that the panel shows, if it shows one. */
export async function sendBesideDeck(threadId: string, message: OutgoingMessage): Promise<boolean> {
  const surface = residentHandle(shownDeckTab(threadId)?.surfaceId);
  return (await (surface ? sendForSurface(threadId, surface, message) : trySending(threadId, message))) === "accepted";
}
