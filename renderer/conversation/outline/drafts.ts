/**
 * Stores the changes that the person has made to an outline but not sent yet. They are kept after a reload, and after
 * the end of the turn that has proposed the outline.
 */
import { z } from "zod";
import type { Outline } from "../../../shared/conversation/index.ts";
import { storedState } from "../base/index.ts";

const KEPT_DRAFTS = 20;

const draftSchema = z.object({
  /** The outline's text as it was proposed. If a new text is proposed, the draft no longer applies. */
  proposed: z.string(),
  text: z.string(),
  wish: z.string(),
  /** The person has requested the presentation after the proposing turn had ended. */
  isSent: z.boolean(),
});
type OutlineDraft = Readonly<z.infer<typeof draftSchema>>;

/** The drafts by the id of the reply that proposes the outline. */
const useDrafts = storedState<Readonly<Record<string, OutlineDraft>>>(
  "quorvel:outline-drafts",
  z.record(z.string(), draftSchema),
  {},
);

function draftOf(drafts: Readonly<Record<string, OutlineDraft>>, messageId: string, outline: Outline): OutlineDraft {
  const { text, isAgreed } = outline;
  const draft = drafts[messageId];
  return draft?.proposed === text && !isAgreed ? draft : { proposed: text, text, wish: "", isSent: false };
}

export function useOutlineDraft(messageId: string, outline: Outline): OutlineDraft {
  return draftOf(useDrafts(), messageId, outline);
}

export function outlineDraftOf(messageId: string, outline: Outline): OutlineDraft {
  return draftOf(useDrafts.getState(), messageId, outline);
}

export function changeOutlineDraft(
  messageId: string,
  outline: Outline,
  change: Partial<Omit<OutlineDraft, "proposed">>,
): void {
  const { [messageId]: _, ...others } = useDrafts.getState();
  const draft = { ...outlineDraftOf(messageId, outline), ...change };
  useDrafts.setState(Object.fromEntries([...Object.entries(others).slice(1 - KEPT_DRAFTS), [messageId, draft]]), true);
}
