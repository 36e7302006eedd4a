/** Finds out why a message can't be added to the running turn. The reason is empty if it can. */
import { type Attachment, chipsIn, FOLLOW_UP_MAX_LENGTH, type QueueEntry } from "../../../shared/conversation/index.ts";
import { t } from "./texts.ts";

export interface FollowUpSituation {
  readonly busy: boolean;
  /** It is unknown whether the last follow-up has arrived. */
  readonly unresolved: boolean;
  readonly active: boolean;
  /** The running turn. Absent until its reply has begun. */
  readonly selected?: { readonly invocationId: string; readonly agentId: string | undefined } | undefined;
}

export interface FollowUpDraft {
  readonly text: string;
  readonly attachments?: readonly Pick<Attachment, "type">[] | undefined;
  readonly composing?: boolean | undefined;
  readonly blockedReason?: string | undefined;
}

export function followUpBlockReason(situation: FollowUpSituation, draft: FollowUpDraft): string {
  const { text, attachments = [], composing, blockedReason } = draft;
  if (situation.busy) return t.busy();
  if (situation.unresolved) return t.unresolved();
  if (composing) return t.composing();
  if (blockedReason) return blockedReason;
  if (attachments.some(({ type }) => type !== "image")) return t.onlyImages();
  if (chipsIn(text).length > 0) return t.noSkills();
  if (text.length > FOLLOW_UP_MAX_LENGTH) return t.tooLong({ n: FOLLOW_UP_MAX_LENGTH });
  if (!situation.active) return t.noTask();
  if (!situation.selected) return t.confirming();
  return text.trim() || attachments.length > 0 ? "" : t.empty();
}

export function queuedFollowUpBlockReason(situation: FollowUpSituation, entry: QueueEntry): string {
  const { content: text, attachments, targetAgents } = entry;
  const isForAnother = situation.selected && situation.selected.agentId !== targetAgents[0];
  const blockedReason = targetAgents.length !== 1 ? t.severalTargets() : isForAnother ? t.otherTarget() : "";
  return followUpBlockReason(situation, { text, attachments, blockedReason });
}
