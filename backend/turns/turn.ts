import { AgentLoop, type AgentLoopOptions, type RunResult, sanitizeAgentPayload } from "../../ai-core/index.ts";
import { quorvelRegistry, type Thread, type TurnOutcome } from "../../shared/conversation/index.ts";
import { compact, deferred } from "../../shared/index.ts";
import { agentSkill } from "../agents/skill.ts";
import { transportFor } from "../models/connection.ts";
import { modelFor, type StoredModel } from "../models/models.ts";
import type { Backend } from "../state.ts";
import { explainFailure } from "./failure-text.ts";
import type { WaitingMessage } from "./queue.ts";
import { Reply } from "./reply.ts";
import { replyEvents } from "./reply-events.ts";
import { readTranscript, saveTranscript } from "./transcript.ts";

const MAX_TOOL_TURNS = 60;
const MAX_HISTORY_MESSAGES = 1000;
/** Cautious: a token is three or four bytes of text, and the answer needs room too. */
const HISTORY_BYTES_PER_TOKEN = 2;

const CUT_OFF_NOTICE = "回答达到模型的输出长度上限，已被截断。可以让它继续。";
const TURN_LIMIT_NOTICE = "本轮的工具调用次数已达上限。可以让它继续。";

/** One agent's answer to one message, from its first event to its last. */
export class Turn {
  readonly request: WaitingMessage;
  readonly reply: Reply;
  readonly #backend: Backend;
  readonly #threadId: string;
  readonly #model: StoredModel | undefined;
  readonly #loop: AgentLoop;
  readonly #ended = deferred();
  readonly #onEnd: (outcome: TurnOutcome) => void;

  constructor(backend: Backend, thread: Thread, request: WaitingMessage, onEnd: (outcome: TurnOutcome) => void) {
    const model = modelFor(backend, thread);
    const reply = new Reply(backend, thread.id, request.agentId);
    this.request = request;
    this.reply = reply;
    this.#backend = backend;
    this.#threadId = thread.id;
    this.#model = model;
    this.#onEnd = onEnd;
    this.#loop = new AgentLoop({
      skill: agentSkill(quorvelRegistry.getOrThrow(request.agentId).config, { projectPath: thread.projectPath, reply }),
      transport: transportFor(backend, model),
      history: readTranscript(backend.store, thread.id),
      maxTurns: MAX_TOOL_TURNS,
      maxHistory: MAX_HISTORY_MESSAGES,
      compaction: compactionFor(model),
      keepFailedRuns: true,
      events: {
        ...replyEvents(reply, model?.contextWindow),
        onTurnEnd: () => saveTranscript(backend.store, thread.id, this.#loop.messages),
        onDone: (result) => this.#finish(result),
        onError: (error) => this.#fail(error),
      },
    });
  }

  /** Opens the reply, and stores what a restart would need of this turn. */
  open(): void {
    this.reply.add({
      type: "system_info",
      metadata: compact({ model: this.#model?.name, provider: this.#model?.providerName }),
    });
    this.reply.save();
    const asked = { role: "user", text: sanitizeAgentPayload(this.#instruction) } as const;
    saveTranscript(this.#backend.store, this.#threadId, [...this.#loop.messages, asked]);
  }

  run(): void {
    this.#loop.run(this.#instruction);
  }

  /** Closes the model's connection, and completes when the reply has ended. */
  stop(): Promise<void> {
    this.#loop.cancel();
    return this.#ended.promise;
  }

  /** For a backend that stops. The next one finds the reply unfinished, as after a kill. */
  abandon(): void {
    this.#loop.reset();
    this.#ended.resolve();
    this.reply.save();
  }

  get #instruction(): string {
    return this.request.agentContent ?? this.request.content;
  }

  #finish({ cancelled, truncated, turnLimit }: RunResult): void {
    const content = (truncated && CUT_OFF_NOTICE) || (turnLimit && TURN_LIMIT_NOTICE);
    if (content) this.reply.add({ type: "system_info", notice: { variant: "warning", content } });
    this.#end(cancelled ? "stopped" : "completed");
  }

  #fail(error: string): void {
    this.reply.add({ type: "error", error: { ...explainFailure(error), serial: this.reply.invocationId } });
    this.#end("failed");
  }

  #end(outcome: TurnOutcome): void {
    const { store } = this.#backend;
    this.reply.add({ type: "done", outcome });
    this.#ended.resolve();
    try {
      store.transaction(() => {
        this.reply.save();
        saveTranscript(store, this.#threadId, this.#loop.messages);
      });
    } finally {
      this.#onEnd(outcome);
    }
  }
}

function compactionFor(model: StoredModel | undefined): AgentLoopOptions["compaction"] {
  if (!model?.contextWindow) return {};
  const maxBytes = model.contextWindow * HISTORY_BYTES_PER_TOKEN;
  return { maxBytes, keepRecentBytes: maxBytes / 3 };
}
