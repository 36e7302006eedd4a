import { expect, test } from "vitest";
import { FOLLOW_UP_MAX_LENGTH, type QueueEntry } from "../../../shared/conversation/index.ts";
import { type FollowUpSituation, queuedFollowUpBlockReason } from "./block-reason.ts";

const running = { busy: false, unresolved: false, active: true, selected: { invocationId: "i", agentId: "writer" } };
const entry: QueueEntry = { id: "e", content: "再短些", status: "queued", targetAgents: ["writer"], createdAt: 1 };
const file = { url: "/uploads/a", fileName: "a", mimeType: "", fileSize: 1 };

test.each<[string, Partial<FollowUpSituation>, Partial<QueueEntry>, string | RegExp]>([
  ["text", {}, {}, /^$/],
  ["a picture alone", {}, { content: "", attachments: [{ ...file, type: "image" }] }, /^$/],
  ["the longest text", {}, { content: "字".repeat(FOLLOW_UP_MAX_LENGTH) }, /^$/],
  ["a longer one", {}, { content: "字".repeat(FOLLOW_UP_MAX_LENGTH + 1) }, "不能超过"],
  ["blanks", {}, { content: " \n" }, "请输入文字"],
  ["a document", {}, { attachments: [{ ...file, type: "file" }] }, "仅支持文字和图片"],
  ["a skill", {}, { content: "用 [[skill:周报]] 写" }, "技能和模板"],
  ["two agents", {}, { targetAgents: ["writer", "analyst"] }, "多个执行目标"],
  ["another agent", {}, { targetAgents: ["analyst"] }, "唯一活动任务"],
  ["before the reply has begun", { selected: undefined }, {}, "正在确认"],
  ["a paused queue", { active: false, selected: undefined }, {}, "没有可追加"],
  ["after one in doubt", { unresolved: true }, { targetAgents: [] }, "状态待确认"],
])("%s", (_, situation, change, reason) => {
  expect(queuedFollowUpBlockReason({ ...running, ...situation }, { ...entry, ...change })).toMatch(reason);
});
