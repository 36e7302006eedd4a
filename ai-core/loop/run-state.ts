import type { AgentMessage } from "../messages.ts";
import type { AgentEvents, AgentLoopOptions, ExecutedCall } from "./contract.ts";

/** The state of one run. A reset stops the run and detaches it from the loop, which begins a new history. */
export interface Run<Snapshot> {
  readonly options: AgentLoopOptions<Snapshot>;
  readonly history: AgentMessage[];
  readonly signal: AbortSignal;
  /** The receivers of events. Empty after a reset. */
  events: AgentEvents<Snapshot>;
  readonly executedCalls: ExecutedCall[];
  mutationSeen: boolean;
  /** The size of the context as far as it is known, and as reported by the model's own program. */
  contextTokens?: number | undefined;
  givenContext?: number | undefined;
  /** The number of successive calls with invalid arguments. */
  inputParseFails: number;
}
