/** A thread as the model knows it: with its tool calls, and its older part folded into a summary. */
import { type AgentMessage, keepingPictures, PICTURE_DROPPED } from "../../ai-core/index.ts";
import type { Store } from "../store/index.ts";

export function readTranscript(store: Store, threadId: string): AgentMessage[] {
  return store.records<AgentMessage[]>("SELECT record FROM transcripts WHERE thread_id = ?", threadId)[0] ?? [];
}

/** Without its pictures, which would be written again after every tool, and paid for in every later turn. */
export function saveTranscript(store: Store, threadId: string, messages: readonly AgentMessage[]): void {
  store.run(
    "INSERT OR REPLACE INTO transcripts VALUES (?, ?)",
    threadId,
    JSON.stringify(keepingPictures(messages, 0, PICTURE_DROPPED)),
  );
}
