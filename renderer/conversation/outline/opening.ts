/** The outline's place in the panel beside a thread. */
import { create } from "zustand";
import { changePanel, type Opening, setRightPanelMode } from "../panel/index.ts";

export function openOutline(threadId: string, messageId: string, opening?: Opening): void {
  changePanel(threadId, { activeOutlinePreview: messageId });
  setRightPanelMode(threadId, "outlinePreview", opening);
}

export function closeOutline(threadId: string): void {
  changePanel(threadId, { activeOutlinePreview: undefined });
}

const offered = new Set<string>();

/** By itself, and only once: who has closed it knows the way back. */
export function offerOutline(threadId: string, messageId: string, requestId: string): void {
  if (offered.has(requestId)) return;
  offered.add(requestId);
  openOutline(threadId, messageId);
}

/** The reply whose outline is in sight. In a narrow window the panel may be open and have no room. */
export const useOutlineInSight = create<{ readonly messageId?: string }>(() => ({}));
