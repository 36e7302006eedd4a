/** Collects a page's reports that it works, for one generation of the renderer. */
import type { DesktopPayload, HandshakeSnapshot } from "../../../shared/desktop/index.ts";

export type HandshakeElements = Omit<DesktopPayload<"recovery.handshake">, "generation">;

type Gathered = Omit<HandshakeSnapshot, "complete">;

function isHandshakeComplete({ clientVersion, mainContentReady, socketState }: Gathered): boolean {
  return clientVersion !== null && mainContentReady && socketState !== null;
}

/** Adds a report. If it belongs to another generation, the collection starts again. */
export function addToHandshake(
  gathered: HandshakeSnapshot | null,
  generation: number,
  elements: HandshakeElements,
): HandshakeSnapshot {
  const before = gathered?.generation === generation ? gathered : undefined;
  const now: Gathered = {
    generation,
    clientVersion: elements.clientVersion || (before?.clientVersion ?? null),
    mainContentReady: elements.mainContentReady ?? before?.mainContentReady ?? false,
    socketState: elements.socketState || (before?.socketState ?? null),
  };
  return { ...now, complete: isHandshakeComplete(now) };
}
