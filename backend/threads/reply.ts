import { randomUUID } from "node:crypto";
import {
  type AgentEvent,
  type AgentEventBody,
  applyAgentEvent,
  type ChatMessage,
  streamSeq,
  threadRoom,
} from "../../shared/conversation/index.ts";
import { type Backend, logFailure } from "../base/index.ts";
import { saveMessage } from "./messages.ts";

const SAVE_INTERVAL_MS = 1000;

/**
 * An assistant's message while it is written. Additions are sent to the thread's room immediately, and stored soon
 * afterwards.
 */
export class Reply {
  readonly invocationId = randomUUID();
  readonly messageId = randomUUID();
  readonly agentId: string;
  readonly #backend: Backend;
  readonly #threadId: string;
  #message: ChatMessage | undefined;
  #last: AgentEvent | undefined;
  /** The names of changed files. The keys stay the same during the answer, whereas a save can change the names. */
  readonly #changed = new Map<unknown, string>();
  #saveTimer: NodeJS.Timeout | undefined;
  #isClosed = false;

  constructor(backend: Backend, threadId: string, agentId: string) {
    this.#backend = backend;
    this.#threadId = threadId;
    this.agentId = agentId;
  }

  get message(): ChatMessage | undefined {
    return this.#message;
  }

  add(body: AgentEventBody): void {
    if (this.#isClosed) return;
    const last = this.#last;
    // Entries are sorted by time, so those of different types must not have the same time.
    const earliest = last ? last.timestamp + (last.type === body.type && "content" in body ? 0 : 1) : 0;
    const event: AgentEvent = {
      threadId: this.#threadId,
      agentId: this.agentId,
      invocationId: this.invocationId,
      messageId: this.messageId,
      seq: streamSeq(this.#message) + 1,
      timestamp: Math.max(Date.now(), earliest),
      ...body,
    };
    this.#last = event;
    this.#message = applyAgentEvent(this.#message, event);
    this.#backend.pages.to(threadRoom(this.#threadId)).emit("agent_message", event);
    this.#saveTimer ??= setTimeout(() => this.saveInPassing(), SAVE_INTERVAL_MS);
  }

  /** Notes a change to a file, for agents that read nothing else of this answer if the person deletes it. */
  noteChange(file: unknown, name: string): void {
    if (this.#changed.get(file) === name) return;
    this.#changed.set(file, name);
    this.add({ type: "system_info", metadata: { changedFiles: [...new Set(this.#changed.values())] } });
  }

  save(): void {
    clearTimeout(this.#saveTimer);
    this.#saveTimer = undefined;
    if (this.#message) saveMessage(this.#backend.store, this.#threadId, this.#message);
  }

  /**
   * Closes the reply because the backend stops. Later additions of tools are dropped, since the store is about to
   * close.
   */
  close(): void {
    this.saveInPassing();
    this.#isClosed = true;
  }

  /** Saves the reply during the answer. It is also in memory, so a full disk doesn't end the answer. */
  saveInPassing(): void {
    try {
      this.save();
    } catch (error) {
      logFailure("saving a running reply", error);
    }
  }
}
