/** Taking an exchange out of a thread: out of its history, and out of what the model remembers. */
import { type AgentMessage, sanitizeAgentPayload } from "../../ai-core/index.ts";
import { attachmentsOf, type ChatMessage, opensExchange, threadRoom } from "../../shared/conversation/index.ts";
import { inputPath } from "../files/inputs.ts";
import { refuse } from "../server/handlers.ts";
import type { Backend } from "../state.ts";
import { allMessages, removeMessage } from "../threads/messages.ts";
import { changeThread, threadById } from "../threads/threads.ts";
import { titleFrom } from "../threads/title.ts";
import { withFiles } from "./instruction.ts";
import { saveTranscript } from "./transcript.ts";

const UNANSWERED_NOTE = "(no answer was given)";

/** Answers the ids of the messages that are gone. */
export function deleteExchange(backend: Backend, threadId: string, messageId: string): string[] {
  const { store } = backend;
  const thread = threadById(backend, threadId);
  // It would write its own transcript back when it ends.
  if (backend.turns.has(threadId)) refuse("TURN_RUNNING");
  const exchanges = exchangesOf(allMessages(store, threadId));
  const gone = exchanges.find((exchange) => exchange.some(({ id }) => id === messageId)) ?? refuse("NOT_FOUND");
  const kept = exchanges.filter((exchange) => exchange !== gone);
  const messageIds = gone.map(({ id }) => id);
  const namedIt = thread.titleSource === "auto" && thread.title === titleOf(gone);
  store.transaction(() => {
    for (const id of messageIds) removeMessage(store, id);
    saveTranscript(
      store,
      threadId,
      kept.flatMap((exchange) => retold(backend, threadId, exchange)),
    );
    changeThread(backend, threadId, {
      ...(namedIt && { title: titleOf(kept[0]) }),
      ...(gone === exchanges.at(-1) && { runStatus: "idle" }),
    });
  });
  backend.pages.to(threadRoom(threadId)).emit("messages_deleted", { threadId, messageIds });
  return messageIds;
}

function titleOf([question]: readonly ChatMessage[] = []): string {
  return question ? titleFrom(question.content.trim() || (attachmentsOf(question)[0]?.fileName ?? "")) : "";
}

/** What stands before the first question belongs to none. */
function exchangesOf(messages: readonly ChatMessage[]): ChatMessage[][] {
  const exchanges: ChatMessage[][] = [];
  for (const message of messages) {
    if (opensExchange(message)) exchanges.push([]);
    exchanges.at(-1)?.push(message);
  }
  return exchanges;
}

/**
 * The old transcript can't be mended, since any exchange may have gone into its summary. The new one has what was said,
 * attached and delivered; what tools had answered, the model has to look up again.
 */
function retold(backend: Backend, threadId: string, exchange: readonly ChatMessage[]): AgentMessage[] {
  const asked = exchange
    .filter(({ type, extra }) => type === "user" && extra?.steering?.status !== "not_applied")
    .map((message) => {
      const paths = attachmentsOf(message).flatMap(({ url }) => inputPath(backend, threadId, url) ?? []);
      return withFiles(message.extra?.agentContent ?? message.content, "Attached", paths);
    });
  const reply = exchange.find(({ type }) => type === "assistant");
  const delivered = reply?.extra?.sendFileReady?.events.flatMap(({ paths }) => paths) ?? [];
  const answer = withFiles(reply?.content ?? "", "Delivered", delivered);
  return [
    { role: "user", text: sanitizeAgentPayload(asked.join("\n\n")) },
    { role: "assistant", text: answer || UNANSWERED_NOTE },
  ];
}
