/** How a text names the agent that it is for. */
import { escapeRegExp } from "../../index.ts";
import type { Thread } from "../wire/threads.ts";
import { DEFAULT_AGENT_ID } from "./built-in.ts";

interface Mentionable {
  readonly id: string;
  readonly mentionPatterns: readonly string[];
}

/** Not inside a mail address or a longer Latin word. Chinese may follow without a blank. */
export function agentMentionPattern(handles: Iterable<string>): RegExp {
  // One name may begin with another.
  const longestFirst = [...handles].sort((a, b) => b.length - a.length).map(escapeRegExp);
  return new RegExp(String.raw`(?<![\w.])(?:${longestFirst.join("|") || "(?!)"})(?![\w-])`, "gi");
}

/** Who answers in a thread when nobody is named: the person's choice, else the last to answer. */
export function usualAgent<Agent extends Mentionable>(
  agents: readonly Agent[],
  { preferredAgentIds = [], participants = [] }: Partial<Pick<Thread, "preferredAgentIds" | "participants">> = {},
): Agent | undefined {
  const ids = [...preferredAgentIds, ...participants.toReversed(), DEFAULT_AGENT_ID];
  return ids.flatMap((id) => agents.find((agent) => agent.id === id) ?? [])[0];
}

/** The first that the text mentions. Of several with the same handle it is the usual one, if that is among them. */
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

/** What a text says beside whom it is for. */
export function stripKnownMentions(text: string, agents: readonly Mentionable[]): string {
  const handles = agents.flatMap(({ mentionPatterns }) => mentionPatterns);
  return text
    .replace(agentMentionPattern(handles), "")
    .replace(/\s{2,}/g, " ")
    .replace(/\s+(?=[,.:;!?，。！？、：；])/g, "")
    .trim();
}
