import { expect, test } from "vitest";
import { call, done, replyOf, result, text, thinking } from "../testing/replies.ts";
import { activitySummaryLabel } from "./summary.ts";
import { buildTaskRows } from "./task-rows.ts";
import { answerOf, segmentsOf, timelineOf } from "./timeline.ts";
import { pairToolEvents, subjectOf, toolInputLabel, toolRowStatus } from "./tool-calls.ts";

const LONG = "结论".repeat(101);

test.each([
  ["without tools, all is answer", replyOf(text("一"), thinking("想"), text("二")), "一二"],
  ["a remark before a tool is not", replyOf(text("先看看。"), call("a"), result("a"), text("\n\n好了")), "好了"],
  ["nor is it while the tool runs", replyOf(text("先看看。"), call("a")), ""],
  [
    "but is shown if nothing follows",
    replyOf(text("看。"), call("a"), text("改好了"), call("b"), done("completed")),
    "改好了",
  ],
  ["a result before a last tool is", replyOf(text("看。"), call("a"), text(LONG), call("b"), text("完")), `${LONG}完`],
  ["and so is a block", replyOf(text("```echarts\n{}\n```"), call("a")), "```echarts\n{}\n```"],
])("%s", (_, message, expected) => {
  const answer = answerOf(message);
  expect(answer.text).toBe(expected);
  const remarks = segmentsOf(message)
    .flatMap((segment) => timelineOf(segment, answer.from))
    .flatMap((entry) => (entry.kind === "streamText" ? entry.content : []));
  expect([...remarks, answer.text].join("").replaceAll("\n", "")).toBe(message.content.replaceAll("\n", ""));
});

test("the agent's remarks divide a timeline into groups, but not blank ones", () => {
  const message = replyOf(thinking("想"), call("a"), result("a"), text("\n"), call("b"), text("再看"), call("c"));
  const timeline = segmentsOf(message).flatMap((segment) => timelineOf(segment, answerOf(message).from));
  expect(timeline.map((one) => (one.kind === "activity" ? one.entries.map(({ kind }) => kind) : one.content))).toEqual([
    ["thinking", "tools", "tools"],
    "再看",
    ["tools"],
  ]);
});

test("each call finds its own result, also where ids repeat", () => {
  const events = [call("b"), result("b", "Error: 没有"), result("a", "一"), call("a"), result("z", "孤"), call("c")];
  const rows = pairToolEvents(replyOf(call("a"), ...events, result("a", "二")).toolEvents ?? []);
  expect(rows.map((row) => [row.call?.toolCallId, row.result?.detail, toolRowStatus("interrupted", row)])).toEqual([
    ["a", "一", "done"],
    ["b", "Error: 没有", "failed"],
    ["a", "二", "done"],
    [undefined, "孤", "done"],
    ["c", undefined, "stopped"],
  ]);
});

test.each([
  ["Error: Nothing was done. The person has edited the deck since you last looked at it.", "gaveWay"],
  [
    'Error: {"error":{"code":"CHANGED_BY_PERSON","message":"Nothing was changed: this would replace what the person has written"}}',
    "gaveWay",
  ],
  ["Error: Nothing was written: the person has changed cells that this would replace", "gaveWay"],
  ["Error: The workbook has changed since you last read it.", "gaveWay"],
  ["Error: The person refused this for a.md.", "failed"],
  ["Error: There is no such page\n[System] The person has changed the deck's pages.", "failed"],
  ["Wrote a.md. The person has changed it before.", "done"],
])("the result %j shows as %s", (detail, status) => {
  const [row] = pairToolEvents(replyOf(call("a"), result("a", detail)).toolEvents ?? []);
  expect(row && toolRowStatus("done", row)).toBe(status);
});

test("a call's subject names the file that an editor has open, where in it, and why", () => {
  const cut = `{"summary":"按月汇总","operations":[${"{},".repeat(9)}…`;
  const subjects = [
    { document: "订单.xlsx", detail: cut },
    { document: "新品.pptx", detail: '{"slideIndex":1,"unit":"px"}' },
    { detail: '{"path":"output/周报.md"}' },
    { detail: '{"count":3}' },
  ].map(subjectOf);
  expect(subjects).toEqual(["订单 · 按月汇总", "新品 · 第 2 页", "周报.md", ""]);
});

test("an error that the agent corrects itself isn't shown as a failure", () => {
  const failure = "Error: 没有";
  const failed = [call("a"), result("a", failure), call("b", "write"), result("b", failure)] as const;
  const mended = (...more: Parameters<typeof replyOf>) =>
    pairToolEvents(replyOf(...failed, ...more).toolEvents ?? []).map(({ isMended }) => isMended);
  expect(mended(call("a"), result("a"))).toEqual([true, undefined, undefined]);
  // The next call may still wait for the person's permission.
  expect(mended(call("a"))).toEqual([true, undefined, undefined]);
  expect(mended(call("a"), result("a", failure))).toEqual([undefined, undefined, undefined]);
  const misnamed = [call("a", "wirte"), result("a", "Error: No tool named wirte is on offer now")] as const;
  expect(pairToolEvents(replyOf(...misnamed, call("b", "write")).toolEvents ?? [])[0]?.isMended).toBe(true);
});

test.each([
  ['{"mode":"r","path":"周报.md"}', "周报.md"],
  [`{"body":"${"长".repeat(81)}","topic":"预算"}`, "预算"],
  ['{"path":"a.md","content":"cut off…', "a.md"],
  ['{"path":"/home/li/.data/sites/7f3a/index.html"}', "index.html"],
  [`{"query":"${"问".repeat(41)}"}`, `${"问".repeat(40)}…`],
  ['{"count":3}', undefined],
])("the label of the input %s", (input, label) => expect(toolInputLabel(input)).toBe(label));

test.each([
  [replyOf(thinking("想")), "思考执行中"],
  [replyOf(thinking("想"), done("completed")), "思考执行完成（耗时25秒）"],
  [replyOf(call("a"), result("a"), call("a")), "任务执行中（已调用2个工具）"],
  [replyOf(call("a"), result("a"), done("completed")), "任务执行完成（已调用1个工具，耗时50秒）"],
  [
    replyOf(call("a"), result("a"), { type: "error", error: {} }, done("failed")),
    "任务执行失败（已调用1个工具，耗时1分15秒）",
  ],
  [replyOf(call("a"), done("stopped")), "任务执行已停止"],
])("headline %#", (message, label) => expect(activitySummaryLabel(message)).toBe(label));

test("the rows are those of the plan, and work on a removed task stays visible", () => {
  const message = replyOf(
    text("计划如下"),
    { type: "task_list", tasks: [{ id: "old", subject: "旧任务", status: "in_progress" }] },
    call("a"),
    { type: "task_boundary", taskPhase: "start", taskContext: { id: "todo:2" } },
    call("b"),
    {
      type: "task_list",
      tasks: [
        { id: "1", subject: " ", status: "pending" },
        { id: "2", subject: "汇总", status: "in_progress" },
      ],
    },
  );
  const rows = buildTaskRows(message.extra?.taskProgress?.tasks ?? [], segmentsOf(message));
  expect(rows.map(({ title, segment }) => [title, segment?.toolEvents[0]?.toolCallId])).toEqual([
    ["分析检索", undefined],
    ["1", undefined],
    ["汇总", "b"],
    ["旧任务", "a"],
  ]);
});
