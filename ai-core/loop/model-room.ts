/** What a model's context has room for, beside the prompt, the tools and the answer. Sizes are in bytes. */
import { contextNamedIn, isAboutContext, modelFailureIn } from "../providers/failures.ts";
import { CONTEXT_CUT, contextTooLong, contextTooSmall } from "../providers/model-error.ts";
import { utf8Size } from "../text-size.ts";
import type { Answer } from "./ask-model.ts";
import { condenseHistory } from "./compaction.ts";
import type { HistoryOptions } from "./contract.ts";
import { historySize } from "./history-size.ts";
import type { Run } from "./run-state.ts";

/** Words in any language take four bytes or more, figures and identifiers fewer. */
const BYTES_PER_TOKEN = 3;
/** Instructions and schemas are words. */
const FRAME_BYTES_PER_TOKEN = 4;
/** No text has more. */
const MAX_BYTES_PER_TOKEN = 5;
/** With what the model thinks first. */
const SHARE_OF_ANSWER = 0.2;
/** With less, there is no talking about anything. */
const LEAST_ROOM = 3000;
/** The newest part, which is kept word for word. */
const SHARE_OF_RECENT = 1 / 3;
/** So two large outputs can stand side by side. */
const SHARE_OF_OUTPUTS = 0.45;
/** After a refusal. Its own count may be far from ours. */
const SHARE_LEFT = 0.75;

/** For the history; nothing as long as the context isn't known. */
export function roomForHistory<Snapshot>(run: Run<Snapshot>): number | undefined {
  if (run.contextTokens === undefined || run.options.compaction === false) return undefined;
  return (run.contextTokens * (1 - SHARE_OF_ANSWER) - frameTokens(run)) * BYTES_PER_TOKEN;
}

/** For what the tools of one answer return. */
export function roomForOutputs<Snapshot>(run: Run<Snapshot>): number {
  return Math.max(LEAST_ROOM, (roomForHistory(run) ?? Number.POSITIVE_INFINITY) * SHARE_OF_OUTPUTS);
}

/** The loop's options, with a budget that this model can take. */
export function historyOptions<Snapshot>(run: Run<Snapshot>): HistoryOptions {
  const maxBytes = roomForHistory(run);
  // What it has no room for at all may be for another model, or for this one once it is given more.
  if (maxBytes === undefined || maxBytes < LEAST_ROOM) return run.options;
  const compaction = { ...run.options.compaction, maxBytes, keepRecentBytes: maxBytes * SHARE_OF_RECENT };
  return { ...run.options, compaction };
}

/** Whether that was too much for the model, which might take less. */
export function learnContext<Snapshot>(run: Run<Snapshot>, { error = "", toolCalls }: Answer): boolean {
  const isRefused = toolCalls.length === 0 && isAboutContext(modelFailureIn(error));
  if (!isRefused || run.options.compaction === false) return false;
  const history = historySize(run.history, run.options) / BYTES_PER_TOKEN;
  const bearable = (frameTokens(run) + history * SHARE_LEFT) / (1 - SHARE_OF_ANSWER);
  run.contextTokens = Math.min(contextNamedIn(error) ?? bearable, run.contextTokens ?? bearable, bearable);
  return (roomForHistory(run) ?? 0) >= LEAST_ROOM;
}

/** Who tells its context was sent no more than that. Some programs count only what they didn't know from before. */
export function withoutFalseAlarm<Snapshot>({ givenContext }: Run<Snapshot>, answer: Answer): Answer {
  const { error, ...rest } = answer;
  return givenContext !== undefined && error?.startsWith(CONTEXT_CUT) ? rest : answer;
}

/** Some refuse without a number, though what a person can do about it depends on that. */
export function withContextNamed<Snapshot>({ givenContext }: Run<Snapshot>, answer: Answer): Answer {
  const { error = "" } = answer;
  const isVague = isAboutContext(modelFailureIn(error)) && contextNamedIn(error) === undefined;
  return isVague && givenContext ? { ...answer, error: `${error} (context length: ${givenContext})` } : answer;
}

/**
 * Condenses the history until the model can take it. Answers why it is of no use to ask, where that can't be done: some
 * programs would cut what doesn't fit without a word, and the model would answer to the rest.
 */
export function makeRoom<Snapshot>(run: Run<Snapshot>): string | undefined {
  const { contextTokens: tokens = 0, history, options } = run;
  const room = roomForHistory(run);
  if (room === undefined) return undefined;
  if (room < LEAST_ROOM) return contextTooSmall(tokens);
  condenseHistory(history, options, room);
  const least = frameTokens(run) + historySize(history, options) / MAX_BYTES_PER_TOKEN;
  return least > tokens ? contextTooLong(tokens) : undefined;
}

function frameTokens<Snapshot>({ options: { skill, systemSuffix } }: Run<Snapshot>): number {
  const frame = skill.systemPrompt + (systemSuffix?.() ?? "") + JSON.stringify(skill.tools);
  return utf8Size(frame) / FRAME_BYTES_PER_TOKEN;
}
