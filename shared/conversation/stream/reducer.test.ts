import { expect, test } from "vitest";
import {
  type AgentEvent,
  type AgentEventBody,
  ANALYSIS_TASK_ID,
  applyAgentEvent,
  type ChatMessage,
  ChatMessageSchema,
  followsGap,
} from "../index.ts";

const HEAD = { threadId: "t", agentId: "opus", invocationId: "i", messageId: "m" };
const eventAt = (seq: number, body: AgentEventBody): AgentEvent => ({ ...HEAD, seq, timestamp: 100 + seq, ...body });
const fold = (...bodies: AgentEventBody[]) =>
  ChatMessageSchema.parse(
    bodies.reduce<ChatMessage | undefined>(
      (message, body, at) => applyAgentEvent(message, eventAt(at + 1, body)),
      undefined,
    ),
  );

const text = (content: string): AgentEventBody => ({ type: "text", content });
const tool = (type: "tool_use" | "tool_result"): AgentEventBody => ({
  type,
  toolCallId: "c",
  toolName: "read",
  detail: "",
});
const boundary = (taskPhase: "start" | "complete", id: string): AgentEventBody => ({
  type: "task_boundary",
  taskPhase,
  taskContext: { id },
});

test("text is one chunk until something else comes between", () => {
  const message = fold(
    text("a"),
    text("b"),
    { type: "thinking", content: "?" },
    text("c"),
    tool("tool_use"),
    text("d"),
    text("e"),
  );
  expect(message).toMatchObject({ content: "abcde", thinking: "?", isStreaming: true, timestamp: 101 });
  expect(message.extra?.taskRuns?.segments[0]?.textChunks).toEqual([
    { timestamp: 101, text: "ab" },
    { timestamp: 104, text: "c" },
    { timestamp: 106, text: "de" },
  ]);
});

test("a repeated event changes nothing, and a missed one is detected", () => {
  const message = fold(text("a"), text("b"));
  expect(applyAgentEvent(message, eventAt(2, text("b")))).toBe(message);
  expect([2, 3, 4].map((seq) => followsGap(message, eventAt(seq, text("c"))))).toEqual([false, false, true]);
});

test("messages belong to the innermost task that is running, and a result to the task of its call", () => {
  const runs = fold(
    tool("tool_use"),
    boundary("start", "1"),
    tool("tool_result"),
    text("outer"),
    boundary("start", "2"),
    text("inner"),
    tool("tool_result"),
    boundary("complete", "todo:1"),
    boundary("complete", "never begun"),
    text("after"),
  ).extra?.taskRuns;
  expect(
    runs?.segments.map(({ taskId, status, text, toolEvents }) => [taskId, status, text, toolEvents.length]),
  ).toEqual([
    [ANALYSIS_TASK_ID, undefined, "after", 3],
    ["1", "completed", "outer", 0],
    ["2", "in_progress", "inner", 0],
  ]);
});

test.each([
  ["completed", "completed", {}],
  ["stopped", "interrupted", { userStopped: true }],
  ["interrupted", "interrupted", { interrupted: true }],
] as const)("a turn that is %s leaves its tasks %s", (outcome, snapshotStatus, marks) => {
  const tasks = [{ id: "1", subject: "读", status: "in_progress" as const }];
  const { isStreaming, extra } = fold({ type: "task_list", tasks }, text("a"), { type: "done", outcome });
  expect(isStreaming).toBe(false);
  expect(extra?.stream).toEqual({ invocationId: "i", seq: 3, completedAt: 103, durationMs: 2, ...marks });
  expect(extra?.taskProgress).toMatchObject({ tasks, snapshotStatus });
  expect(extra?.taskRuns?.segments).toMatchObject([{ title: "读", text: "a" }]);
});
