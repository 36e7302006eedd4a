/** Opens and closes an outline in the panel beside its thread. */
import { create } from "zustand";
import { changePanel, isConversationCovered, type Opening, setRightPanelMode } from "../panel/index.ts";
import { unaskedOpening } from "../surfaces/index.ts";

export function openOutline(threadId: string, messageId: string, opening?: Opening): void {
  changePanel(threadId, { activeOutlinePreview: messageId });
  if (opening?.isBehind) return;
  setRightPanelMode(threadId, "outlinePreview", opening);
}

export function closeOutline(threadId: string): void {
  changePanel(threadId, { activeOutlinePreview: undefined });
}

const agreed = new Set<string>();

/**
 * Keeps the outline open after the person has agreed, until the presentation takes its place or the agent has ended
 * without one. Otherwise the panel would close and open again. If it covers the conversation, it is closed at once.
 */
export async function leaveOutline(threadId: string, messageId: string, agree: () => Promise<boolean>): Promise<void> {
  agreed.add(messageId);
  const isTaken = await agree();
  if (!isTaken) agreed.delete(messageId);
  else if (isConversationCovered()) closeIfAgreed(threadId, messageId);
}

export function closeIfAgreed(threadId: string, messageId: string): void {
  if (agreed.delete(messageId)) closeOutline(threadId);
}

const offered = new Set<string>();

/** Opens an outline automatically, but only once. People who have closed it can open it from its card. */
export function offerOutline(threadId: string, messageId: string, requestId: string): void {
  if (offered.has(requestId)) return;
  offered.add(requestId);
  void unaskedOpening(threadId).then((opening) => openOutline(threadId, messageId, opening));
}

/** The reply whose outline is visible. In a narrow window the panel can be open without being shown. */
export const useOutlineInSight = create<{ readonly messageId?: string }>(() => ({}));
