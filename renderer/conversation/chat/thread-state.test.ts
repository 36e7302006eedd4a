import { describe, expect, test } from "vitest";
import type { ChatMessage } from "../../../shared/conversation/index.ts";
import {
  isRunning,
  type ThreadState,
  UNREAD_THREAD,
  withMessage,
  withNewestPage,
  withOlderPage,
  withQueue,
  withTimeout,
} from "./thread-state.ts";

const said = (id: string): ChatMessage => ({ id, type: "user", content: id, timestamp: 1 });
const all = (ids: string) => [...ids].map(said);
const idsOf = ({ messages }: ThreadState) => messages.map(({ id }) => id).join("");
const holding = (messages: ChatMessage[]): ThreadState => ({ ...UNREAD_THREAD, messages });

function reply(content: string, seq: number): ChatMessage {
  const extra = { stream: { invocationId: "turn", seq } };
  return { id: "r", type: "assistant", content, timestamp: 2, isStreaming: true, extra };
}

describe("the newest page", () => {
  test.each([
    { when: "earlier pages meet it", known: "abcd", since: "", page: "cde", ids: "abcde", hasMore: false },
    { when: "a gap lies before it", known: "ab", since: "", page: "fg", ids: "fg", hasMore: true },
    { when: "messages came in meanwhile", known: "ab", since: "cd", page: "bc", ids: "abcd", hasMore: false },
    { when: "a gap, and a message since", known: "ab", since: "h", page: "fg", ids: "fgh", hasMore: true },
    { when: "the reply came before its question", known: "r", since: "q", page: "qr", ids: "qr", hasMore: true },
    {
      when: "messages were missed before the reply",
      known: "abr",
      since: "",
      page: "bcr",
      ids: "abcr",
      hasMore: false,
    },
  ])("$when", ({ known, since, page, ids, hasMore }) => {
    const state = withNewestPage(holding(all(known + since)), { messages: all(page), hasMore: true }, all(known));
    expect([idsOf(state), state.hasMore]).toEqual([ids, hasMore]);
  });

  test("keeps text that has streamed since, and the objects of unchanged messages", () => {
    const held = [said("q"), reply("第一句，第二句", 7)];
    const merged = (newest: ChatMessage) =>
      withNewestPage(holding(held), { messages: [said("q"), newest], hasMore: false }, held).messages;
    expect(merged(reply("第一句", 4))[1]).toBe(held[1]);
    expect(merged(reply("第一句，第二句。", 8))[1]?.content).toBe("第一句，第二句。");
    expect(merged(reply("第一句", 4))[0]).toBe(held[0]);
  });
});

test("a page of older messages is ignored if the history no longer begins right after it", () => {
  const page = { messages: all("ab"), hasMore: false };
  expect(idsOf(withOlderPage(holding(all("cd")), page, "c"))).toBe("abcd");
  expect(idsOf(withOlderPage(holding(all("fg")), page, "c"))).toBe("fg");
});

test("a sent message is only shown once, whether the socket or the answer brings it first", () => {
  const stored = { ...said("a"), extra: { idempotencyKey: "key" } };
  const state = withMessage(withMessage({ ...UNREAD_THREAD, outgoing: [said("key"), said("next")] }, stored), stored);
  expect([idsOf(state), state.outgoing]).toEqual(["a", [said("next")]]);
});

test("a turn that was considered ended continues if the backend is still working on it", () => {
  const entry = { id: "q", content: "q", status: "processing" as const, targetAgents: ["opus"], createdAt: 1 };
  const messages = [said("q"), reply("一半", 3)];
  const timedOut = withTimeout(withQueue(holding(messages), [entry]), 99);
  expect([isRunning(timedOut), timedOut.messages[1]?.isStreaming]).toEqual([false, false]);
  expect(timedOut.messages[2]?.id).toBe("sysinfo-timeout-99");
  expect(withTimeout(timedOut, 100)).toBe(timedOut);
  expect(withNewestPage(timedOut, { messages, hasMore: false }, timedOut.messages).messages).toEqual(messages);
});
