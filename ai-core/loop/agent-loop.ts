import { errorMessage } from "../../shared/index.ts";
import type { AgentImage, AgentMessage } from "../messages.ts";
import { compactMechanically, trimHistory } from "./compaction.ts";
import type { AgentLoopOptions } from "./contract.ts";
import { COMPLETED_VIA_TOOLS_TEXT, performRun, type RunOutcome } from "./run.ts";
import type { Run } from "./run-state.ts";

/** A conversation with a model that can call tools. It keeps the history, and runs one instruction at a time. */
export class AgentLoop<Snapshot = unknown> {
  readonly #options: AgentLoopOptions<Snapshot>;
  #history: AgentMessage[];
  #current: { readonly run: Run<Snapshot>; readonly stop: AbortController } | undefined;

  constructor(options: AgentLoopOptions<Snapshot>) {
    this.#options = options;
    this.#history = [...(options.history ?? [])];
  }

  get busy(): boolean {
    return this.#current !== undefined;
  }

  get messages(): readonly AgentMessage[] {
    return this.#history;
  }

  /**
   * Starts a run, and returns at once. The result is reported by events. Does nothing during another run or without an
   * instruction.
   */
  run(instruction: string, images?: AgentImage[]): void {
    if (this.busy || !instruction) return;
    const stop = new AbortController();
    const run: Run<Snapshot> = {
      options: this.#options,
      history: this.#history,
      signal: stop.signal,
      events: this.#options.events ?? {},
      executedCalls: [],
      mutationSeen: false,
      inputParseFails: 0,
    };
    this.#current = { run, stop };
    void performRun(run, { text: instruction, images }).then(
      (outcome) => this.#finish(run, outcome),
      (error) => this.#finish(run, { error: errorMessage(error) }),
    );
  }

  /** Fills an empty history from a stored transcript. Instructions without an answer are left out. */
  restore(messages: readonly AgentMessage[]): void {
    if (this.busy || this.#history.length > 0) return;
    this.#history = messages
      .filter(({ role }, index) => role !== "user" || (messages[index + 1]?.role ?? "user") !== "user")
      .map((one) => (one.role === "assistant" && !one.text ? { ...one, text: COMPLETED_VIA_TOOLS_TEXT } : one));
    compactMechanically(this.#history, this.#options);
    trimHistory(this.#history, this.#options);
  }

  /** Stops the run. `onDone` is called as soon as a running tool has ended. */
  cancel(): void {
    this.#current?.stop.abort();
  }

  /** Deletes the conversation. A current run is stopped without any events. */
  reset(): void {
    if (this.#current) this.#current.run.events = {};
    this.cancel();
    this.#current = undefined;
    this.#history = [];
  }

  #finish(run: Run<Snapshot>, outcome: RunOutcome): void {
    if (this.#current?.run !== run) return;
    this.#current = undefined;
    if ("error" in outcome) run.events.onError?.(outcome.error);
    else run.events.onDone?.(outcome);
  }
}
