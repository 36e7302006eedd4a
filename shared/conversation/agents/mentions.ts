/** Finds the agent that a message is addressed to. */
import { escapeRegExp } from "../../index.ts";
import type { Thread } from "../wire/threads.ts";
import { DEFAULT_AGENT_ID } from "./built-in.ts";

interface Mentionable {
  readonly id: string;
  readonly mentionPatterns: readonly string[];
}

/**
 * Matches none of the handles within a mail address or a longer Latin word. Chinese text may follow without a blank.
 */
export function agentMentionPattern(handles: Iterable<string>): RegExp {
  // Longer names come first, since one name may be the beginning of another.
  const longestFirst = [...handles].sort((a, b) => b.length - a.length).map(escapeRegExp);
  return new RegExp(String.raw`(?<![\w.])(?:${longestFirst.join("|") || "(?!)"})(?![\w-])`, "gi");
}

/** The agent that answers in a thread if nobody is named: the person's choice, or else the last one that answered. */
export function usualAgent<Agent extends Mentionable>(
  agents: readonly Agent[],
  { preferredAgentIds = [], participants = [] }: Partial<Pick<Thread, "preferredAgentIds" | "participants">> = {},
): Agent | undefined {
  const ids = [...preferredAgentIds, ...participants.toReversed(), DEFAULT_AGENT_ID];
  return ids.flatMap((id) => agents.find((agent) => agent.id === id) ?? [])[0];
}

/** The first agent that the text mentions. If several have the same handle, the usual one is preferred. */
export function mentionedAgent<Agent extends Mentionable>(
  agents: readonly Agent[],
  text: string,
  usual: Agent | undefined,
): Agent | undefined {
  const handles = agents.flatMap(({ mentionPatterns }) => mentionPatterns);
  const handle = agentMentionPattern(handles).exec(text)?.[0].toLowerCase();
  return [...(usual ? [usual] : []), ...agents].find(({ mentionPatterns }) =>
    mentionPatterns.some((own) => own.toLowerCase() === handle),
  );
}

export function stripKnownMentions(text: string, agents: readonly Mentionable[]): string {
  const handles = agents.flatMap(({ mentionPatterns }) => mentionPatterns);
  return text
    .replace(agentMentionPattern(handles), "")
    .replace(/\s{2,}/g, " ")
    .replace(/\s+(?=[,.:;!?，。！？、：；])/g, "")
    .trim();
}
