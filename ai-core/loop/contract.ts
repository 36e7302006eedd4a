/** What the agent loop is given, and what it tells. */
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
  /** For the model. */
  readonly output: string;
  readonly isError?: boolean;
  /** For people. */
  readonly summary: string;
  /** The tool changed the document. */
  readonly mutated?: boolean;
  /** For the model, where the loop has `toolImages`. */
  readonly images?: AgentImage[];
}

export interface ExecutedCall {
  readonly name: string;
  readonly ok: boolean;
}

/** The prompt and the tools are read afresh for every request. */
export interface AgentSkill {
  readonly id: string;
  readonly systemPrompt: string;
  readonly tools: readonly AgentToolDef[];
  /** Goes with each instruction. */
  buildContext?(): string;
  /** Called before each request, with which go the answers of the calls before it. */
  beforeRequest?(): void;
  /**
   * The signal is raised when the run is stopped. What it throws goes to the model as the tool's error. Of an output
   * with more than `maxBytes`, the model gets only the beginning.
   */
  executeTool(call: AgentToolCall, signal: AbortSignal, maxBytes: number): ToolExecution | Promise<ToolExecution>;
  /** A correction for the model, when its final answer does not fit what it did. */
  verifyResponse?(text: string, executed: readonly ExecutedCall[]): string | null | undefined;
}

/** Nothing follows `onDone` or `onError`. */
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
  /** A cancelled request need not report its end. */
  stream(request: ModelRequest, callbacks: StreamCallbacks): { cancel(): void };
}

export interface RunResult {
  /** Of the last request. */
  readonly text: string;
  readonly cancelled: boolean;
  readonly turnLimit: boolean;
  /** The output limit cut the last answer off. */
  readonly truncated?: true;
}

interface ToolExecuted<Snapshot> {
  readonly call: AgentToolCall;
  readonly execution: ToolExecution;
  /** With the first call of a run that changed the document. */
  readonly snapshotBefore?: Snapshot;
}

/** A run ends with exactly one `onDone` or `onError`, unless a reset drops it. */
export interface AgentEvents<Snapshot = unknown> {
  /** The model's provider is busy, and will be asked again. */
  onWaiting?(): void;
  /** The whole text of the current request so far, and the piece that has just been added. */
  onText?(text: string, piece: string): void;
  /** Likewise. */
  onThinking?(text: string, piece: string): void;
  /** For each request that reports it, that for a summary too. */
  onUsage?(usage: TokenUsage): void;
  onToolStart?(call: AgentToolCall): void;
  /** Also for a call whose arguments were unusable, which never started. */
  onToolExecuted?(event: ToolExecuted<Snapshot>): void;
  /** Another request follows, and its text begins anew. */
  onTurnEnd?(): void;
  onDone?(result: RunResult): void;
  onError?(error: string): void;
}

export interface Instruction {
  readonly text: string;
  readonly images?: AgentImage[] | undefined;
}

export interface HistoryOptions {
  /** How many messages are kept between runs; 40 unless stated. */
  readonly maxHistory?: number;
  readonly compaction?:
    | false
    | { readonly maxBytes?: number; readonly keepRecentBytes?: number; readonly disableLlmSummary?: boolean };
  /** What a picture counts for in the history; the length of its base64 text unless stated. */
  readonly mediaHistory?: { logicalBytes(image: AgentImage): number };
}

export interface AgentLoopOptions<Snapshot = unknown> extends HistoryOptions {
  readonly skill: AgentSkill;
  readonly transport: AgentTransport;
  readonly events?: AgentEvents<Snapshot>;
  /**
   * How many tokens the model takes at once, asked at the beginning of each run. Whoever doesn't know leaves it to the
   * model's refusals.
   */
  readonly contextTokens?: (signal: AbortSignal) => Promise<number | undefined>;
  /** The `messages` of an earlier loop, to go on from as they stand. */
  readonly history?: readonly AgentMessage[];
  /** Asked before each tool, until one has changed the document. */
  readonly captureSnapshot?: () => Snapshot | Promise<Snapshot>;
  readonly formatUserMessage?: (instruction: string, context: string) => string;
  readonly systemSuffix?: () => string;
  /** After so many tool turns the model has to answer; 8 unless stated. */
  readonly maxTurns?: number;
  /** For tools whose work cannot be taken back: the model then still knows what a failed run did. */
  readonly keepFailedRuns?: boolean;
  /** Shows the model the pictures that tools return. */
  readonly toolImages?: boolean;
  /** Hands over what the person has added meanwhile. Asked after each tool turn, and before a run ends by itself. */
  readonly takeFollowUps?: () => readonly Instruction[];
}
