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
  /** The size of the model's context in tokens. It is reduced when the model refuses a request as too long. */
  contextTokens?: number | undefined;
  /** The size that the options gave when the run began. */
  givenContext?: number | undefined;
  /** The number of successive calls with invalid arguments. */
  inputParseFails: number;
}
