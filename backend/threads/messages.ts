/** The messages of a thread, in the order in which they were first stored. */
import type { Attachment, ChatMessage, MessageExtra, Send } from "../../shared/conversation/index.ts";
import { refuse } from "../base/index.ts";
import type { Store } from "../store/index.ts";

interface Said extends Pick<Send, "content" | "displayContentBlocks"> {
  readonly id: string;
  readonly inputs?: readonly { readonly attachment: Attachment }[] | undefined;
}

export function userMessage(said: Said, extra: MessageExtra): ChatMessage {
  const { id, content, displayContentBlocks = [], inputs = [] } = said;
  const contentBlocks = [
    ...displayContentBlocks,
    ...inputs.map(({ attachment }) =>
      attachment.type === "file"
        ? { ...attachment, type: "file" as const }
        : { type: "image" as const, url: attachment.url, fileName: attachment.fileName },
    ),
  ];
  return {
    id,
    type: "user",
    content,
    ...(contentBlocks.length > 0 && { contentBlocks }),
    timestamp: Date.now(),
    extra,
  };
}

export function saveMessage(store: Store, threadId: string, message: ChatMessage): void {
  store.run(
    `INSERT INTO messages (id, thread_id, is_streaming, search_text, record) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (id) DO UPDATE
     SET is_streaming = excluded.is_streaming, search_text = excluded.search_text, record = excluded.record`,
    message.id,
    threadId,
    message.isStreaming === true,
    message.content.toLowerCase(),
    JSON.stringify(message),
  );
}

export function findMessage(store: Store, id: string): ChatMessage | undefined {
  return store.records<ChatMessage>("SELECT record FROM messages WHERE id = ?", id)[0];
}

export function threadOfMessage(store: Store, id: string): string | undefined {
  const [threadId] = store.values("SELECT thread_id FROM messages WHERE id = ?", id);
  return typeof threadId === "string" ? threadId : undefined;
}

export function allMessages(store: Store, threadId: string): ChatMessage[] {
  return store.records("SELECT record FROM messages WHERE thread_id = ? ORDER BY position", threadId);
}

/** Removes a message, whose key can then be used again. */
export function removeMessage(store: Store, id: string): void {
  store.run("DELETE FROM messages WHERE id = ?", id);
  store.run("DELETE FROM sends WHERE message_id = ?", id);
}

export function messagePage(
  store: Store,
  threadId: string,
  { before, limit }: { before?: string; limit: number },
): { messages: ChatMessage[]; hasMore: boolean } {
  const end = before
    ? (store.values("SELECT position FROM messages WHERE id = ? AND thread_id = ?", before, threadId)[0] ??
      refuse("NOT_FOUND"))
    : Number.MAX_SAFE_INTEGER;
  const newest = store.records<ChatMessage>(
    "SELECT record FROM messages WHERE thread_id = ? AND position < ? ORDER BY position DESC LIMIT ?",
    threadId,
    Number(end),
    limit + 1,
  );
  return { messages: newest.slice(0, limit).reverse(), hasMore: newest.length > limit };
}

/** In characters: the text before the words in a passage, and the length of the passage. */
const PASSAGE_LEAD = 10;
const PASSAGE_LENGTH = 60;
/** Matches Markdown's markup, and line breaks. */
const MARKUP = /[#*_`>|\s]+|:?-{3,}:?/g;

/** The passages around a search text, each from the latest message of a thread that contains it. */
export function passagesContaining(store: Store, lowerCaseText: string): Map<string, string> {
  const latest = store.records<{ threadId: string; content: string }>(
    `SELECT json_object('threadId', thread_id, 'content', record ->> 'content') FROM messages WHERE position IN
     (SELECT MAX(position) FROM messages WHERE instr(search_text, ?) GROUP BY thread_id)`,
    lowerCaseText,
  );
  return new Map(latest.map(({ threadId, content }) => [threadId, passageWith(lowerCaseText, content)]));
}

function passageWith(lowerCaseText: string, content: string): string {
  const at = content.toLowerCase().indexOf(lowerCaseText);
  const plain = (text: string) => text.replace(MARKUP, " ");
  const before = plain(content.slice(0, at)).trimStart();
  const lead = before.slice(-PASSAGE_LEAD).replace(/^[\udc00-\udfff]/, "");
  const rest = plain(content.slice(at, at + lowerCaseText.length + PASSAGE_LENGTH * 4));
  return `${lead.length < before.length ? "…" : ""}${lead}${rest}`
    .slice(0, lowerCaseText.length + PASSAGE_LENGTH)
    .trim();
}

export function streamingMessages(store: Store): { threadId: string; message: ChatMessage }[] {
  return store.records(
    "SELECT json_object('threadId', thread_id, 'message', json(record)) FROM messages WHERE is_streaming",
  );
}
