/**
 * Sets up an agent's loop: how it reaches its model and what it keeps in context, whether it answers alone or in a
 * team.
 */
import {
  type AgentLoopOptions,
  type AgentMessage,
  type AgentTransport,
  abbreviated,
  type ModelRequest,
} from "../../ai-core/index.ts";
import type { ContextBudget } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import type { TurnSecrets } from "../interactions/index.ts";
import { contextOf, type StoredModel, transportFor } from "../models/index.ts";
import { withPicturesRead } from "./picture-reader.ts";

const BYTES_PER_TOKEN = 3;

const MAX_HISTORY_MESSAGES = 1000;
/**
 * The size of the history if the model's context is unknown, as with providers. Two contracts of sixty pages fit, which
 * people often let an agent compare. If this is too much for the model, the loop learns that from its refusal.
 */
const COMPACTION = { maxBytes: 512 * 1024, keepRecentBytes: 192 * 1024, forewarns: true } as const;
/** The size of a picture in bytes of text. Its cost has little to do with the size of its file. */
const BYTES_OF_PICTURE = 4800;

/**
 * How long the requests of a team are retried. A team makes many at once, and a single refusal would lose the work of
 * the others.
 */
const TEAM_PATIENCE_MS = 180_000;

interface Answering {
  readonly model: StoredModel | undefined;
  /** The model that describes pictures, if the agent's own can't read them. */
  readonly pictureModel: StoredModel | undefined;
  readonly contextBudget: ContextBudget | undefined;
  readonly secrets: TurnSecrets;
  readonly inTeam: boolean;
}

export type LoopSetup = Omit<AgentLoopOptions, "skill">;

export function loopSetup(backend: Backend, answering: Answering): LoopSetup {
  const { model, pictureModel, contextBudget, secrets, inTeam } = answering;
  const patience = inTeam ? { patienceMs: TEAM_PATIENCE_MS } : {};
  const reader = pictureModel && transportFor(backend, pictureModel, patience);
  const transport = withPicturesRead(transportFor(backend, model, patience), reader);
  return {
    transport: secrets.around(withinBudget(transport, contextBudget)),
    maxHistory: MAX_HISTORY_MESSAGES,
    compaction: COMPACTION,
    contextTokens: (signal) => contextOf(backend, model, signal),
    mediaHistory: { logicalBytes: () => BYTES_OF_PICTURE },
    keepFailedRuns: true,
    toolImages: true,
  };
}

/** Estimates the number of tokens. Pictures cost little, however large their files are. */
function tokensOf(content: unknown): number {
  const text = JSON.stringify(content, (key, value) => (key === "images" ? undefined : value));
  return Math.ceil(Buffer.byteLength(text) / BYTES_PER_TOKEN);
}

function withShortTexts(message: AgentMessage, length: number): AgentMessage {
  return message.role === "tool"
    ? {
        ...message,
        results: message.results.map((result) => ({ ...result, output: abbreviated(result.output, length) })),
      }
    : { ...message, text: abbreviated(message.text, length) };
}

/**
 * Shortens the conversation to a limit. The present question is kept with everything that was done about it, together
 * with as many earlier exchanges as fit.
 */
function fitted({ messages, ...frame }: ModelRequest, budget: ContextBudget): AgentMessage[] {
  const start = 1 + messages.findLastIndex((message) => message.role === "assistant" && !message.toolCalls?.length);
  const current = messages.slice(start);
  const earlier = messages.slice(0, start).map((message) => withShortTexts(message, budget.maxContentLengthPerMsg));
  let room = Math.min(budget.maxContextTokens, budget.maxPromptTokens - tokensOf({ ...frame, current }));
  let from = start;
  for (const [at, message] of [...earlier.entries()].reverse()) {
    room -= tokensOf(message);
    if (room < 0 || start - at > budget.maxMessages) break;
    if (message.role === "user") from = at;
  }
  return [...earlier.slice(from), ...current];
}

/**
 * Limits how much of a thread is sent to an expert. The thread itself keeps everything, for the others who answer
 * there.
 */
function withinBudget(transport: AgentTransport, budget: ContextBudget | undefined): AgentTransport {
  if (!budget) return transport;
  return {
    stream: (request, callbacks) => transport.stream({ ...request, messages: fitted(request, budget) }, callbacks),
  };
}
