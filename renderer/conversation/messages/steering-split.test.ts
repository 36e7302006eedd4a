import { expect, test } from "vitest";
import type { AgentEventBody, ChatMessage } from "../../../shared/conversation/index.ts";
import { answerOf } from "./activity/timeline.ts";
import { splitAtSteeringBoundaries } from "./steering-split.ts";
import { call, replyOf, text } from "./testing/replies.ts";

const takenUp = (inputId: string): AgentEventBody => ({ type: "follow_up", inputId });

function followUp(id: string): ChatMessage {
  const ids = { inputId: id, clientMessageId: id, invocationId: "i", agentId: "opus" };
  return {
    id,
    type: "user",
    content: id,
    timestamp: 1,
    extra: { steering: { ...ids, status: "applied", updatedAt: 1 } },
  };
}

test.each([
  ["at the start and later", replyOf(takenUp("a"), text("一"), takenUp("b"), text("二")), ["a", "一", "b", "二"]],
  ["two at once", replyOf(text("一"), takenUp("b"), takenUp("a"), text("二")), ["一", "b", "a", "二"]],
  ["one never", replyOf(text("一"), takenUp("b"), text("二")), ["一", "b", "二", "a"]],
  ["before a tool", replyOf(text("一一"), takenUp("a"), text("看"), call("x"), text("二")), ["一一", "a", "二", "b"]],
])("follow-ups taken up: %s", (_, reply, expected) => {
  const messages = [reply, followUp("a"), followUp("b")];
  const rows = splitAtSteeringBoundaries(messages);
  expect(rows.map((row) => answerOf(row).text)).toEqual(expected);
  expect(rows.findLast(({ type }) => type === "assistant")).toMatchObject({ id: reply.id, isStreaming: true });
  expect(splitAtSteeringBoundaries([...messages]).every((row, index) => row === rows[index])).toBe(true);
});
