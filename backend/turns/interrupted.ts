/** Closes the turns that the last backend left unfinished. Called at start. */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { applyAgentEvent, type ChatMessage, QuestionSchema, type ToolEvent } from "../../shared/conversation/index.ts";
import { maxOf } from "../../shared/index.ts";
import { agentName } from "../agents/index.ts";
import type { Backend } from "../base/index.ts";
import { finishedResults } from "../teams/index.ts";
import { allThreads, changeThread, saveMessage, streamingMessages } from "../threads/index.ts";
import { closeFollowUps } from "./follow-ups.ts";
import { readTranscript, saveTranscript } from "./transcript.ts";

const AskedSchema = z.object({ questions: z.array(QuestionSchema) });

const INTERRUPTED_NOTE = "(the service restarted here, before the answer was complete)";
/** A note for the model that unsaved edits were lost at a quit, since the transcript still says that they were made. */
const EDITS_GONE_NOTE =
  "(edits of this answer in a presentation or workbook that were not saved by then may be gone; before going on, open the file and read what is really there)";

/**
 * The sequence number of closed replies. Pages may have seen events that were never stored, and the closed reply must
 * count as newer than any of them.
 */
const CLOSING_SEQ = Number.MAX_SAFE_INTEGER;

export function closeInterruptedTurns(backend: Backend): void {
  backend.store.transaction(() => {
    for (const { threadId, message } of streamingMessages(backend.store)) closeReply(backend, threadId, message);
    for (const { id, runStatus } of allThreads(backend)) {
      if (runStatus === "running") changeThread(backend, id, { runStatus: "error" });
    }
  });
}

function closeReply(backend: Backend, threadId: string, reply: ChatMessage): void {
  const { store } = backend;
  const { id: messageId, agentId = "", toolEvents = [], extra } = reply;
  const chunks = (extra?.taskRuns?.segments ?? []).flatMap(({ textChunks = [] }) => textChunks);
  const timestamp = maxOf(
    [...chunks, ...toolEvents].map((one) => one.timestamp),
    reply.timestamp,
  );
  const head = { threadId, agentId, messageId, invocationId: extra?.stream?.invocationId ?? "" };
  const asked = unansweredQuestions(toolEvents);
  const question = {
    ...head,
    seq: CLOSING_SEQ - 1,
    timestamp: timestamp + 1,
    type: "text",
    content: reply.content ? `\n\n${asked}` : asked,
  } as const;
  saveMessage(
    store,
    threadId,
    applyAgentEvent(asked ? applyAgentEvent(reply, question) : reply, {
      ...head,
      seq: CLOSING_SEQ,
      timestamp: timestamp + 2,
      type: "done",
      outcome: "interrupted",
    }),
  );

  closeFollowUps(backend, threadId, messageId, "interrupted");

  const name = agentName(backend, agentId);
  const content = asked
    ? `服务重启 — ${name} 还在等你的回答，直接回复即可继续。`
    : `服务重启 — ${name} 的进行中请求已中断，可以继续，也可以重新发送。`;
  saveMessage(store, threadId, {
    id: randomUUID(),
    type: "system",
    variant: "warning",
    agentId,
    content,
    timestamp: Date.now(),
  });

  // The transcript is complete up to the last tool result.
  const lastResultAt = toolEvents.findLast(({ type }) => type === "tool_result")?.timestamp ?? 0;
  const said = chunks.filter((chunk) => chunk.timestamp > lastResultAt).map(({ text }) => text);
  const done = extra?.teamRun && finishedResults(extra.teamRun, lastResultAt);
  const notes = [INTERRUPTED_NOTE, toolEvents.length > 0 && EDITS_GONE_NOTE];
  const text = [said.join("").trim(), asked, done, ...notes].filter(Boolean).join("\n\n");
  saveTranscript(store, threadId, [...readTranscript(store, threadId), { role: "assistant", text }]);
}

/**
 * The questions that an agent had asked when the backend stopped, as Markdown for the reply, since their card is gone.
 * Empty unless the agent's last action was to ask.
 */
function unansweredQuestions(toolEvents: readonly ToolEvent[]): string {
  const last = toolEvents.at(-1);
  if (last?.type !== "tool_use" || last.label !== "ask_user_question") return "";
  return questionsIn(last.detail)
    .map(({ question, options }) => {
      const choices = options.map(({ label, description }) => `- ${[label, description].filter(Boolean).join("：")}`);
      return [`**${question}**`, choices.join("\n")].filter(Boolean).join("\n\n");
    })
    .join("\n\n");
}

function questionsIn(detail = ""): z.output<typeof AskedSchema>["questions"] {
  try {
    return AskedSchema.parse(JSON.parse(detail)).questions;
  } catch {
    // A very long question was truncated when it was stored, and can't be parsed.
    return [];
  }
}
