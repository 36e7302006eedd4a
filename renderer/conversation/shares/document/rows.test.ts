import { expect, test } from "vitest";
import type { ChatMessage } from "../../../../shared/conversation/index.ts";
import { call, replyOf, text } from "../../messages/testing/replies.ts";
import { sharedRows } from "./rows.ts";

const ids = { inputId: "f", clientMessageId: "f", invocationId: "i", agentId: "opus" };
const followUp: ChatMessage = {
  id: "f",
  type: "user",
  content: "口令：abc123",
  contentBlocks: [{ type: "text", text: "口令：abc123，急" }],
  timestamp: 1,
  extra: { steering: { ...ids, status: "applied", updatedAt: 1 } },
};
const chart = '```echarts\n{"token": 12345}\n```';

test("a selected reply contains all of its parts, but no secrets, thoughts or tools", () => {
  const said = `密码: x7y8z9\n\n${chart}\n\n密码: x7y8z9`;
  const reply = replyOf(text("先看看。"), { type: "follow_up", inputId: "f" }, call("read"), text(said));
  const before = structuredClone([reply, followUp]);
  const rows = sharedRows([reply, followUp], new Set([reply.id]));
  expect(rows.map(({ message }) => message.content)).toEqual(["先看看。", `密码: ••••\n\n${chart}\n\n密码: ••••`]);
  expect(JSON.stringify(rows)).not.toMatch(/read|x7y8z9/);
  const [question] = sharedRows([reply, followUp], new Set(["f"]));
  expect(question?.message).toMatchObject({ content: "口令：••••", contentBlocks: [{ text: "口令：••••，急" }] });
  expect([reply, followUp]).toEqual(before);
});

test("a proposed outline is included, and paths are relative to the thread's folder", () => {
  const reply: ChatMessage = {
    id: "r",
    type: "assistant",
    content: "已存到 /home/ann/q3/output/a.md，备份在 /home/ann/q3-old。",
    timestamp: 1,
    extra: { outline: { text: "# 回顾\n### P1: 封面", isAgreed: true } },
  };
  const [row] = sharedRows([reply], new Set(["r"]), "/home/ann/q3");
  expect(row?.message.content).toBe("已存到 ./output/a.md，备份在 /home/ann/q3-old。\n\n# 回顾\n### P1: 封面");
});

test("in a shared conversation, errors have no keys, and empty replies are omitted", () => {
  const failed: ChatMessage = {
    id: "r",
    type: "assistant",
    content: "",
    timestamp: 1,
    extra: { errorFallback: { error_msg: "未能登录", rawError: "api_key=open sesame; retry" } },
  };
  const silent: ChatMessage = { ...failed, id: "s", extra: {} };
  const rows = sharedRows([failed, silent], new Set(["r", "s"]));
  expect(rows.map(({ message }) => message.extra)).toEqual([
    { errorFallback: { error_msg: "未能登录", rawError: "api_key=••••; retry" } },
  ]);
});

test("messages to only some agents are left out until they were revealed", () => {
  const whisper: ChatMessage = { id: "w", type: "user", content: "底价", timestamp: 1, visibility: "whisper" };
  const rows = sharedRows([whisper, { ...whisper, id: "r", revealedAt: 2 }], new Set(["w", "r"]));
  expect(rows.map(({ message }) => message.id)).toEqual(["r"]);
});
