import {
  type AgentId,
  DEFAULT_AGENT_ID,
  quorvelRegistry,
  type Send,
  type Thread,
} from "../../shared/conversation/index.ts";
import { escapeRegExp } from "../../shared/index.ts";
import { refuse } from "../server/handlers.ts";

/** Who answers a message. */
export function addressee(thread: Thread, { targetAgentId, content }: Send): AgentId {
  if (targetAgentId !== undefined)
    return quorvelRegistry.has(targetAgentId) ? targetAgentId : refuse("AGENT_NOT_FOUND");
  const usual =
    [...thread.preferredAgentIds, ...thread.participants.toReversed()].find((id) => quorvelRegistry.has(id)) ??
    DEFAULT_AGENT_ID;
  const mentioned = firstMentioned(content);
  return mentioned.includes(usual) ? usual : (mentioned[0] ?? usual);
}

/** Several, when agents share the handle. An e-mail address mentions nobody. */
function firstMentioned(content: string): AgentId[] {
  const places = Object.values(quorvelRegistry.getAllConfigs())
    .filter(({ mentionPatterns }) => mentionPatterns.length > 0)
    .map(({ id, mentionPatterns }) => {
      const handles = mentionPatterns.map((handle) => escapeRegExp(handle) + (/\w$/.test(handle) ? "(?![\\w-])" : ""));
      return { id, at: content.search(new RegExp(`(?<![\\w.+-])(?:${handles.join("|")})`, "i")) };
    })
    .filter(({ at }) => at >= 0);
  const first = Math.min(...places.map(({ at }) => at));
  return places.filter(({ at }) => at === first).map(({ id }) => id);
}
