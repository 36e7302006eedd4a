/** Stores the person's ratings of an agent's replies. Its later answers in the thread take them into account. */
import type { FeedbackEntry } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { selfEvolution } from "../security/index.ts";

const TOLD_VOTES = 10;
const OPENING_LENGTH = 80;

export function saveFeedback({ store }: Backend, messageId: string, entry: FeedbackEntry): void {
  store.run("INSERT OR REPLACE INTO feedback VALUES (?, ?)", messageId, JSON.stringify(entry));
}

export function deleteFeedback({ store }: Backend, messageId: string): void {
  store.run("DELETE FROM feedback WHERE message_id = ?", messageId);
}

interface Voted extends FeedbackEntry {
  readonly messageId: string;
  readonly content: string;
}

/** The ratings in the order of the replies. */
export function feedbackOf(backend: Backend, threadId: string): Voted[] {
  return votedWhere(backend, "thread_id = ?", threadId);
}

/** The ratings of an agent's replies in all conversations, except for those in the trash. */
function feedbackFor(backend: Backend, agentId: string): Voted[] {
  return votedWhere(
    backend,
    `messages.record ->> 'agentId' = ?
     AND thread_id IN (SELECT id FROM threads WHERE record ->> 'deletedAt' IS NULL)`,
    agentId,
  );
}

function votedWhere({ store }: Backend, condition: string, value: string): Voted[] {
  return store.records<Voted>(
    `SELECT json_set(feedback.record, '$.messageId', id, '$.content', json_extract(messages.record, '$.content'))
     FROM feedback JOIN messages ON id = message_id WHERE ${condition} ORDER BY position`,
    value,
  );
}

export function votesPrompt(backend: Backend, threadId: string, agentId: string): string {
  const reach = selfEvolution(backend);
  if (reach === "off") return "";
  const isAnywhere = reach === "everywhere";
  const told = (isAnywhere ? feedbackFor(backend, agentId) : feedbackOf(backend, threadId))
    .slice(-TOLD_VOTES)
    .map(({ vote, reason, content }) => {
      const opening = content.replace(/\s+/g, " ").slice(0, OPENING_LENGTH);
      return `- ${vote === "up" ? "Good" : "Not good"}: the one that begins "${opening}"${reason ? `. They say: ${reason}` : ""}`;
    });
  return told.length > 0
    ? `What the person thinks of your answers in ${isAnywhere ? "your conversations" : "this conversation"}. Let it guide the next ones, without a word about it:\n${told.join("\n")}`
    : "";
}
