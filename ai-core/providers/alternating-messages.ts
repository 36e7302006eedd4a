/**
 * Many models only support conversations in which the person and the model alternate. Their servers refuse any other
 * order.
 */
import type { JsonObject } from "../messages.ts";
import { asObjects } from "./foreign-json.ts";

/**
 * Joins messages, so that no message of the person follows another one or the result of a tool. The messages are in the
 * format of OpenAI's chat completions.
 */
export function alternatingMessages(messages: readonly JsonObject[]): JsonObject[] {
  const ordered: JsonObject[] = [];
  for (const message of messages) {
    const before = ordered.at(-1);
    const isPersons = message.role === "user";
    if (isPersons && before?.role === "tool") ordered.push({ role: "assistant", content: "Noted." });
    if (isPersons && before?.role === "user") ordered.splice(-1, 1, joined(before, message));
    else ordered.push(message);
  }
  return ordered;
}

/**
 * Puts each call into a message of its own, followed by its result. Some servers treat results as messages of the
 * person.
 */
export function oneCallAtATime(messages: readonly JsonObject[]): JsonObject[] {
  return messages.flatMap((message, index) => {
    const calls = asObjects(message.tool_calls);
    if (message.role === "tool") return [];
    if (calls.length === 0) return [message];
    const next = messages.findIndex(({ role }, at) => at > index && role !== "tool");
    const results = messages.slice(index + 1, next < 0 ? undefined : next);
    return calls.flatMap((call, place) => [
      { ...(place === 0 ? message : { role: "assistant", content: "" }), tool_calls: [call] },
      ...results.filter(({ tool_call_id }) => tool_call_id === call.id),
    ]);
  });
}

function joined(one: JsonObject, other: JsonObject): JsonObject {
  if (typeof one.content === "string" && typeof other.content === "string") {
    return { role: "user", content: `${one.content}\n\n${other.content}` };
  }
  const parts = ({ content }: JsonObject) =>
    typeof content === "string" ? [{ type: "text", text: content }] : asObjects(content);
  return { role: "user", content: [...parts(one), ...parts(other)] };
}
