import { expect, test } from "vitest";
import type { ChatMessage, Thread } from "../../../shared/conversation/index.ts";
import { type ThreadState, UNREAD_THREAD } from "../chat/thread-state.ts";
import type { Interaction } from "../interactions/index.ts";
import { createPetInteractionChoice } from "./interactions.ts";
import { lastTurnFiles, latestTaskProgress, petTaskSummaries } from "./summaries.ts";

const thread = (id: string, runStatus: Thread["runStatus"], lastActiveAt: number, more: Partial<Thread> = {}) =>
  ({ id, title: id, runStatus, lastActiveAt, unreadCount: 1, projectPath: "/work", ...more }) as Thread;
const asked = (requestId: string) => ({ kind: "authorization", requestId }) as Interaction;
const delivery = (...paths: string[]) =>
  ({ type: "assistant", content: "", extra: { sendFileReady: { events: [{ paths, timestamp: 1 }] } } }) as ChatMessage;
const state = (...messages: Partial<ChatMessage>[]): ThreadState => ({
  ...UNREAD_THREAD,
  messages: messages as ChatMessage[],
});

test("the pet shows one request until it is answered, and a dismissed one never again", () => {
  const choice = createPetInteractionChoice();
  const chosen = (...ids: string[]) => choice.choose(ids.map(asked))?.requestId;
  expect(chosen("b", "c")).toBe("b");
  expect(chosen("a", "b", "c")).toBe("b");
  choice.dismiss("c");
  expect(chosen("a", "c")).toBe("a");
  choice.dismiss("a");
  expect(chosen("a", "c")).toBe("c");
  expect(chosen("a")).toBeUndefined();
});

test("the pet shows results of finished turns that the person hasn't read, the latest first", () => {
  const threads = [
    thread("read", "executing", 45, { unreadCount: 0 }),
    thread("open", "executing", 60, { unreadCount: 0 }),
    thread("failed", "error", 20),
    thread("running", "running", 30),
    thread("good", "executing", 40),
    thread("trashed", "executing", 50, { deletedAt: 51 }),
  ];
  const summaries = petTaskSummaries(threads, () => undefined, 55);
  expect(summaries.map(({ threadId, status }) => [threadId, status])).toEqual([
    ["open", "completed"],
    ["good", "completed"],
    ["failed", "error"],
  ]);
});

test("a result lists the files of its last turn, each once", () => {
  const messages = [
    delivery("old.pdf"),
    { type: "user" } as const,
    delivery("out/a.pdf"),
    delivery("/work/out/a.pdf", "b.xlsx"),
    { type: "user", extra: { steering: { status: "applied" } } } as ChatMessage,
  ];
  const sizeOf = (path: string, deliveredAt: number) => (path.endsWith("pdf") ? deliveredAt + 6 : undefined);
  expect(lastTurnFiles(state(...messages), "/work", sizeOf)).toEqual([
    { name: "a.pdf", path: "/work/out/a.pdf", kind: "pdf", sizeBytes: 7 },
    { name: "b.xlsx", path: "/work/b.xlsx", kind: "xlsx" },
  ]);
});

test("the pet shows the progress of the latest reply that has a plan", () => {
  const reply = (timestamp: number, ...statuses: string[]) =>
    state({
      type: "assistant",
      isStreaming: true,
      timestamp,
      extra: { taskProgress: { tasks: statuses.map((status) => ({ status })) } } as ChatMessage["extra"],
    });
  const states: Record<string, ThreadState> = {
    a: reply(2, "completed", "completed", "pending"),
    b: reply(3, "completed", "pending"),
    c: reply(4),
    d: reply(5, "pending"),
  };
  const threads = ["a", "b", "c"].map((id) => thread(id, "running", 1));
  expect(latestTaskProgress([...threads, thread("d", "executing", 1)], (id) => states[id])).toEqual({
    threadId: "b",
    completedCount: 1,
    totalCount: 2,
  });
  expect(latestTaskProgress([], () => undefined)).toBeNull();
});
