/** The options and events of the agent loop. */
import type {
  AgentImage,
  AgentMessage,
  AgentToolCall,
  AgentToolDef,
  ModelRequest,
  Thought,
  TokenUsage,
} from "../messages.ts";

export interface ToolExecution {
  /** The output for the model. */
  readonly output: string;
  readonly isError?: boolean;
  /** The summary for people. */
  readonly summary: string;
  /** Whether the tool has changed the document. */
  readonly mutated?: boolean;
  /** Pictures for the model. They are only sent if the loop has `toolImages`. */
  readonly images?: AgentImage[];
}

export interface ExecutedCall {
  readonly name: string;
  readonly ok: boolean;
}

/** A prompt with tools. Both are read again for every request. */
export interface AgentSkill {
  readonly id: string;
  readonly systemPrompt: string;
  readonly tools: readonly AgentToolDef[];
  /** Returns a description of the current state, which is sent with each instruction. */
  buildContext?(): string;
  /** Called before each request that sends the results of earlier calls. */
  beforeRequest?(): void;
  /**
   * Runs a tool. The signal is aborted when the run is stopped. An error is sent to the model as the tool's result. If
   * the output is longer than `maxBytes`, the model only receives its beginning.
   */
  executeTool(call: AgentToolCall, signal: AbortSignal, maxBytes: number): ToolExecution | Promise<ToolExecution>;
  /** Returns a correction for the model if its final answer doesn't match what it has done. */
  verifyResponse?(text: string, executed: readonly ExecutedCall[]): string | null | undefined;
}

/** No other event follows `onDone` or `onError`. */
export interface StreamCallbacks {
  onWaiting?(): void;
  onDelta(text: string): void;
  onToolCall(call: AgentToolCall): void;
  onThinking?(text: string): void;
  onThought?(thought: Thought): void;
  onUsage?(usage: TokenUsage): void;
  onStopReason?(reason: string): void;
  onDone(): void;
  onError(error: string): void;
}

export interface AgentTransport {
  /** Sends a request. If it is cancelled, its end needn't be reported. */
  stream(request: ModelRequest, callbacks: StreamCallbacks): { cancel(): void };
}

export interface RunResult {
  /** The text of the last request. */
  readonly text: string;
  readonly cancelled: boolean;
  readonly turnLimit: boolean;
  /** The last answer was cut off at the output limit. */
  readonly truncated?: true;
}

interface ToolExecuted<Snapshot> {
  readonly call: AgentToolCall;
  readonly execution: ToolExecution;
  /** The state before the run's first change of the document. Only sent with the call that made this change. */
  readonly snapshotBefore?: Snapshot;
}

/** A run ends with exactly one `onDone` or `onError`, unless the loop is reset. */
export interface AgentEvents<Snapshot = unknown> {
  /** The provider is busy, and the request will be repeated. */
  onWaiting?(): void;
  /** Receives the whole text of the current request and its latest piece. */
  onText?(text: string, piece: string): void;
  /** Receives all thoughts of the current request and their latest piece. */
  onThinking?(text: string, piece: string): void;
  /** Called for each request with a usage, including those for summaries. */
  onUsage?(usage: TokenUsage): void;
  onToolStart?(call: AgentToolCall): void;
  /** Also called for calls that could not start because of invalid arguments. */
  onToolExecuted?(event: ToolExecuted<Snapshot>): void;
  /** Another request follows, whose text begins from the start. */
  onTurnEnd?(): void;
  onDone?(result: RunResult): void;
  onError?(error: string): void;
}

export interface Instruction {
  readonly text: string;
  readonly images?: AgentImage[] | undefined;
}

export interface HistoryOptions {
  /** The number of messages that are kept between runs. 40 by default. */
  readonly maxHistory?: number;
  readonly compaction?:
    | false
    | {
        readonly maxBytes?: number;
        readonly keepRecentBytes?: number;
        readonly disableLlmSummary?: boolean;
        /** Whether the model is told before the outputs of its tools are shortened. */
        readonly forewarns?: boolean;
      };
  /** The size of a picture in the history. By default, the length of its base64 text. */
  readonly mediaHistory?: { logicalBytes(image: AgentImage): number };
}

export interface AgentLoopOptions<Snapshot = unknown> extends HistoryOptions {
  readonly skill: AgentSkill;
  readonly transport: AgentTransport;
  readonly events?: AgentEvents<Snapshot>;
  /**
   * The size of the model's context in tokens, which is requested at the beginning of each run. If it is unknown, it is
   * learned from the model's refusals.
   */
  readonly contextTokens?: (signal: AbortSignal) => Promise<number | undefined>;
  /** The `messages` of an earlier loop, which is continued. */
  readonly history?: readonly AgentMessage[];
  /** Called before each tool until one has changed the document. */
  readonly captureSnapshot?: () => Snapshot | Promise<Snapshot>;
  readonly formatUserMessage?: (instruction: string, context: string) => string;
  readonly systemSuffix?: () => string;
  /** The number of turns with tools after which the model has to answer. 8 by default. */
  readonly maxTurns?: number;
  /**
   * Keeps failed runs in the history. This is needed for tools whose changes can't be undone, so that the model knows
   * about them.
   */
  readonly keepFailedRuns?: boolean;
  /** Whether the model receives the pictures that tools return. */
  readonly toolImages?: boolean;
  /** Returns what the person has added during the run. Called after each turn with tools, and before the run ends. */
  readonly takeFollowUps?: () => readonly Instruction[];
}
