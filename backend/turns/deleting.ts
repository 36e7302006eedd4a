/** Deletes an exchange, a question with its answers, from a thread's history and from the model's transcript. */
import { type AgentMessage, sanitizeAgentPayload } from "../../ai-core/index.ts";
import { attachmentsOf, type ChatMessage, opensExchange, threadRoom } from "../../shared/conversation/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { inputPath } from "../files/index.ts";
import {
  allMessages,
  changeThread,
  findMessage,
  removeMessage,
  threadById,
  titleOfQuestion,
} from "../threads/index.ts";
import { exchangeStarts } from "./exchange-starts.ts";
import { withFiles } from "./instruction.ts";
import { readTranscript, saveTranscript } from "./transcript.ts";

const TAKEN_BACK_NOTE = "(the person has taken back a question here, and its answer)";
const UNANSWERED_NOTE = "(no answer was given)";

/** Deletes an exchange, and returns the ids of the deleted messages. */
export function deleteExchange(backend: Backend, threadId: string, messageId: string): string[] {
  const { store } = backend;
  const thread = threadById(backend, threadId);
  // A running turn would write its own transcript back when it ends.
  if (backend.turns.has(threadId)) refuse("TURN_RUNNING");
  const exchanges = exchangesOf(allMessages(store, threadId));
  const gone = exchanges.find((exchange) => exchange.some(({ id }) => id === messageId)) ?? refuse("NOT_FOUND");
  const kept = exchanges.filter((exchange) => exchange !== gone);
  const messageIds = gone.map(({ id }) => id);
  const namedIt = thread.titleSource === "auto" && thread.title === titleOf(backend, gone);
  store.transaction(() => {
    for (const id of messageIds) removeMessage(store, id);
    saveTranscript(store, threadId, transcriptWithout(backend, threadId, exchanges, gone));
    changeThread(backend, threadId, {
      ...(namedIt && { title: titleOf(backend, kept[0]) }),
      ...(gone === exchanges.at(-1) && { runStatus: "idle" }),
    });
  });
  backend.pages.to(threadRoom(threadId)).emit("messages_deleted", { threadId, messageIds });
  return messageIds;
}

/** Deletes the exchange that begins with this question, unless the agent has said or done something. */
export function deleteIfFutile(backend: Backend, threadId: string, questionId: string): void {
  const exchange = exchangesOf(allMessages(backend.store, threadId)).find(([question]) => question?.id === questionId);
  const isFutile = exchange?.slice(1).every(({ type, content, toolEvents }) => {
    return type !== "user" && !content.trim() && !toolEvents?.length;
  });
  if (isFutile && !backend.turns.has(threadId)) deleteExchange(backend, threadId, questionId);
}

/** Deletes this question and its answer, unless a turn has begun meanwhile, or another page has deleted them. */
export function deleteIfIdle(backend: Backend, threadId: string, questionId: string): void {
  if (!backend.turns.has(threadId) && findMessage(backend.store, questionId))
    deleteExchange(backend, threadId, questionId);
}

function titleOf(backend: Backend, [question]: readonly ChatMessage[] = []): string {
  return question ? titleOfQuestion(backend, question) : "";
}

/** Splits a history into exchanges. Messages before the first question belong to none. */
function exchangesOf(messages: readonly ChatMessage[]): ChatMessage[][] {
  const exchanges: ChatMessage[][] = [];
  for (const message of messages) {
    if (opensExchange(message)) exchanges.push([]);
    exchanges.at(-1)?.push(message);
  }
  return exchanges;
}

/**
 * The transcript without an exchange. The tool results of the others stay, unless the exchange has been summarised
 * together with others.
 */
function transcriptWithout(
  backend: Backend,
  threadId: string,
  exchanges: readonly ChatMessage[][],
  gone: ChatMessage[],
): AgentMessage[] {
  const transcript = readTranscript(backend.store, threadId);
  const starts = exchangeStarts(
    transcript,
    exchanges.map((exchange) => personsMessagesIn(exchange).map((message) => sanitizeAgentPayload(textFor(message)))),
  );
  const place = exchanges.indexOf(gone);
  const start = starts[place];
  const end = gone === exchanges.at(-1) ? transcript.length : starts[place + 1];
  if (start !== undefined && end !== undefined) {
    const notes = [...remainingFilesNote(gone), ...notesIn(transcript.slice(start, end))];
    return [...transcript.slice(0, start), ...notes, ...transcript.slice(end)];
  }

  const firstWhole = starts.findIndex((one) => one !== undefined);
  const isSummarised = place < firstWhole;
  const lost = isSummarised ? exchanges.slice(0, firstWhole) : exchanges;
  return [
    ...lost.flatMap((exchange) =>
      exchange === gone ? remainingFilesNote(gone) : rebuiltExchange(backend, threadId, exchange),
    ),
    ...(isSummarised ? transcript.slice(starts[firstWhole]) : []),
  ];
}

/** Notes for the model on the files that the deleted answer has left. Otherwise it would do the same work again. */
function remainingFilesNote(gone: readonly ChatMessage[]): AgentMessage[] {
  const files = new Set(gone.flatMap(({ metadata }) => metadata?.changedFiles ?? []));
  if (files.size === 0) return [];
  const text = `(that answer changed ${[...files].join(", ")}. Its edits still stand, unless the person has undone them: look at what is there before you go on)`;
  return [
    { role: "user", text: TAKEN_BACK_NOTE },
    { role: "assistant", text },
  ];
}

/** The notes of earlier deletions, which stay when another exchange is deleted. */
function notesIn(messages: readonly AgentMessage[]): AgentMessage[] {
  const isNote = (message?: AgentMessage) => message?.role === "user" && message.text === TAKEN_BACK_NOTE;
  return messages.filter((message, at) => isNote(message) || isNote(messages[at - 1]));
}

/** The person's messages in an exchange that the model has read. */
function personsMessagesIn(exchange: readonly ChatMessage[]): ChatMessage[] {
  return exchange.filter(({ type, extra }) => type === "user" && extra?.steering?.status !== "not_applied");
}

function textFor({ extra, content }: ChatMessage): string {
  return extra?.agentContent ?? content;
}

/**
 * Rebuilds an exchange for the transcript from its messages, attachments and deliveries. Tool results are lost, and the
 * model has to look them up again.
 */
function rebuiltExchange(backend: Backend, threadId: string, exchange: readonly ChatMessage[]): AgentMessage[] {
  const asked = personsMessagesIn(exchange).map((message) => {
    const paths = attachmentsOf(message).flatMap(({ url }) => inputPath(backend, threadId, url) ?? []);
    return withFiles(textFor(message), "Attached", paths);
  });
  const reply = exchange.find(({ type }) => type === "assistant");
  const delivered = reply?.extra?.sendFileReady?.events.flatMap(({ paths }) => paths) ?? [];
  const answer = withFiles(reply?.content ?? "", "Delivered", delivered);
  return [
    { role: "user", text: sanitizeAgentPayload(asked.join("\n\n")) },
    { role: "assistant", text: answer || UNANSWERED_NOTE },
  ];
}
