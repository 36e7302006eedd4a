/** A conversation may have begun with other models, whose ids and names this one's provider would refuse. */
import type { AgentMessage, AgentToolDef } from "../messages.ts";

const MAX_NAME_LENGTH = 64;

/** Each call gets an id that is its own and of the given form, and so does its result. Those that fit stay. */
export function fittingCalls(messages: readonly AgentMessage[], ids: RegExp): AgentMessage[] {
  const taken = new Set<string>();
  let current = new Map<string, string>();
  let count = 0;
  const ownId = (id: string) => {
    let own = id;
    while (taken.has(own) || !ids.test(own)) own = `call${String(++count).padStart(5, "0")}`;
    taken.add(own);
    current.set(id, own);
    return own;
  };
  return messages.map((message) => {
    if (message.role === "assistant" && message.toolCalls) {
      current = new Map();
      const toolCalls = message.toolCalls.map((call) => ({
        ...call,
        id: ownId(call.id),
        name: fittingName(call.name),
      }));
      return { ...message, toolCalls };
    }
    if (message.role !== "tool") return message;
    const results = message.results.map((result) => ({
      ...result,
      id: current.get(result.id) ?? result.id,
      name: fittingName(result.name),
    }));
    return { ...message, results };
  });
}

/** Models make names up, which are refused only when they come back. */
function fittingName(name: string): string {
  return name.replace(/[^\w-]/g, "_").slice(0, MAX_NAME_LENGTH) || "unnamed";
}

const LIMITS = ["pattern", "format", "minLength", "maxLength", "minItems", "maxItems"];

/** Of words for schemas, each is also a name that a field may have. Then it holds a schema rather than a limit. */
export function withoutLimits(tools: readonly AgentToolDef[]): AgentToolDef[] {
  const isLimit = (key: string, value: unknown) => LIMITS.includes(key) && typeof value !== "object";
  return JSON.parse(JSON.stringify(tools, (key, value) => (isLimit(key, value) ? undefined : value)));
}
