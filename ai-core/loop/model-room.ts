/**
 * Computes how much of the history fits into a model's context, besides the prompt, the tools and the answer. Sizes are
 * in bytes.
 */
import { contextNamedIn, isAboutContext, modelFailureIn } from "../providers/failures.ts";
import { CONTEXT_CUT, contextTooLong, contextTooSmall } from "../providers/model-error.ts";
import { utf8Size } from "../text-size.ts";
import type { Answer } from "./ask-model.ts";
import { condenseHistory } from "./compaction.ts";
import type { HistoryOptions } from "./contract.ts";
import { historySize } from "./history-size.ts";
import type { Run } from "./run-state.ts";

/** The bytes per token in the history. Words have at least four in any language, numbers and identifiers fewer. */
const BYTES_PER_TOKEN = 3;
/** The bytes per token in instructions and schemas, which mostly consist of words. */
const FRAME_BYTES_PER_TOKEN = 4;
/** The most bytes per token in any text. */
const MAX_BYTES_PER_TOKEN = 5;
/** The share for the answer, including the thoughts before it. */
const SHARE_OF_ANSWER = 0.2;
/** The minimum size of a useful history. */
const MIN_ROOM = 3000;
/** The share of the latest messages, which are kept unchanged. */
const SHARE_OF_RECENT = 1 / 3;
/** The share for the outputs of tools, so that two large ones fit. */
const SHARE_OF_OUTPUTS = 0.45;
/** The share that remains after a refusal, since the model's own count may differ a lot from ours. */
const SHARE_LEFT = 0.75;

/** The size for the history. Undefined if the model's context is unknown. */
export function roomForHistory<Snapshot>(run: Run<Snapshot>): number | undefined {
  if (run.contextTokens === undefined || run.options.compaction === false) return undefined;
  return (run.contextTokens * (1 - SHARE_OF_ANSWER) - frameTokens(run)) * BYTES_PER_TOKEN;
}

/** The size for all outputs of tools that one answer has called. */
export function roomForOutputs<Snapshot>(run: Run<Snapshot>): number {
  return Math.max(MIN_ROOM, (roomForHistory(run) ?? Number.POSITIVE_INFINITY) * SHARE_OF_OUTPUTS);
}

/** The loop's options with a limit for this model. */
export function historyOptions<Snapshot>(run: Run<Snapshot>): HistoryOptions {
  const maxBytes = roomForHistory(run);
  // A history that doesn't fit at all is kept, since the person may choose another model or increase the context of
  // this one.
  if (maxBytes === undefined || maxBytes < MIN_ROOM) return run.options;
  const compaction = { ...run.options.compaction, maxBytes, keepRecentBytes: maxBytes * SHARE_OF_RECENT };
  return { ...run.options, compaction };
}

/** Returns whether the request was too long, so that a shorter one might be accepted. */
export function learnContext<Snapshot>(run: Run<Snapshot>, { error = "", toolCalls }: Answer): boolean {
  const isRefused = toolCalls.length === 0 && isAboutContext(modelFailureIn(error));
  if (!isRefused || run.options.compaction === false) return false;
  const history = historySize(run.history, run.options) / BYTES_PER_TOKEN;
  const bearable = (frameTokens(run) + history * SHARE_LEFT) / (1 - SHARE_OF_ANSWER);
  run.contextTokens = Math.min(contextNamedIn(error) ?? bearable, run.contextTokens ?? bearable, bearable);
  return (roomForHistory(run) ?? 0) >= MIN_ROOM;
}

/**
 * Ignores a report that the context was cut off if the request was within the known limit. Some programs only count
 * tokens that weren't cached.
 */
export function withoutFalseCutReport<Snapshot>({ givenContext }: Run<Snapshot>, answer: Answer): Answer {
  const { error, ...rest } = answer;
  return givenContext !== undefined && error?.startsWith(CONTEXT_CUT) ? rest : answer;
}

/** Adds the size of the context to refusals without a number, since the advice for the person depends on it. */
export function withContextNamed<Snapshot>({ givenContext }: Run<Snapshot>, answer: Answer): Answer {
  const { error = "" } = answer;
  const isVague = isAboutContext(modelFailureIn(error)) && contextNamedIn(error) === undefined;
  return isVague && givenContext ? { ...answer, error: `${error} (context length: ${givenContext})` } : answer;
}

/**
 * Shortens the history until it fits. If that is impossible, this returns the reason. The request isn't sent then,
 * since some programs would cut off the rest without an error, and the model would answer only a part of it.
 */
export function makeRoom<Snapshot>(run: Run<Snapshot>): string | undefined {
  const { contextTokens: tokens = 0, history, options } = run;
  const room = roomForHistory(run);
  if (room === undefined) return undefined;
  if (room < MIN_ROOM) return contextTooSmall(tokens);
  condenseHistory(history, options, room);
  const least = frameTokens(run) + historySize(history, options) / MAX_BYTES_PER_TOKEN;
  return least > tokens ? contextTooLong(tokens) : undefined;
}

function frameTokens<Snapshot>({ options: { skill, systemSuffix } }: Run<Snapshot>): number {
  const frame = skill.systemPrompt + (systemSuffix?.() ?? "") + JSON.stringify(skill.tools);
  return utf8Size(frame) / FRAME_BYTES_PER_TOKEN;
}
