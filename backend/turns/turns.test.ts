import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { MODEL_PROTOCOLS } from "../../shared/conversation/index.ts";
import { deferred } from "../../shared/index.ts";
import { Store } from "../store/store.ts";
import { API_KEY } from "../testing/client.ts";
import { answered, startRig, threadWithModel, until } from "../testing/rig.ts";

test.each(MODEL_PROTOCOLS)("over %s, a turn with a plan and a tool is stored as it was displayed", async (protocol) => {
  const { client, model } = await startRig();
  await client.addModel(model.url, { protocol, models: [{ name: "small", contextWindow: 64_000 }] });
  const { id, projectPath } = await client.newThread();
  writeFileSync(join(projectPath, "input", "纪要.txt"), "预算三十万");
  const plan = (status: string) => ({
    name: "update_tasks",
    input: { tasks: [{ id: "1", subject: "读纪要", status }] },
  });
  model.script(
    {
      thinking: "先读文件",
      text: "我先看看。",
      toolCalls: [plan("in_progress"), { name: "read_file", input: { path: "input/纪要.txt" } }],
    },
    { toolCalls: [plan("completed")], usage: { inputTokens: 100, outputTokens: 5 } },
    { text: "预算是三十万。", usage: { inputTokens: 200, outputTokens: 9 } },
    { text: "不客气。" },
  );
  const { seen } = await client.watch(id);
  await client.send(id, "预算是多少？");
  const reply = await answered(client, id);

  expect(reply).toMatchObject({ content: "我先看看。\n\n预算是三十万。", thinking: "先读文件", isStreaming: false });
  expect(reply?.metadata?.usage).toMatchObject({ contextUsedTokens: 209, contextWindowSize: 64_000 });
  expect(reply?.extra?.taskRuns?.segments[1]).toMatchObject({ title: "读纪要", status: "completed", taskIndex: 1 });
  expect(reply?.extra?.taskRuns?.segments[1]?.toolEvents[1]).toMatchObject({
    type: "tool_result",
    detail: "预算三十万",
  });
  const history = await client.history(id);
  await until(() => expect(seen()).toEqual(history));
  expect(await client.call("getThread", { params: { id } })).toMatchObject({ title: "预算是多少？", unreadCount: 1 });

  await client.send(id, "谢谢");
  await answered(client, id);
  expect(model.requests.at(-1)).toMatchObject({ apiKey: API_KEY, userTexts: ["预算是多少？", "谢谢"] });
  expect(model.requests.at(-1)?.toolOutputs).toContain("预算三十万");
});

test("a page that connects during an answer gets exactly the model's text, and threads aren't confused", async () => {
  const { client, model, id } = await threadWithModel();
  const other = (await client.newThread()).id;
  const textOf = (word: string) => Array.from({ length: 400 }, (_, at) => `${word}${at}，`).join("");
  const release = deferred();
  model.fallback = ({ userTexts: [word = ""], toolOutputs }) =>
    toolOutputs.length > 0
      ? { text: textOf(word) }
      : { text: textOf(word), toolCalls: [{ name: "list_files" }], hold: release.promise };
  const first = await client.watch(id);
  await Promise.all([client.send(id, "甲"), client.send(other, "乙")]);
  await until(() => expect(first.seen()[1]?.content).toBeTruthy());
  first.socket.close();
  const second = await client.watch(id, other);
  release.resolve();
  const whole = ["甲", "乙"].map((word) => ({ content: `${textOf(word)}\n\n${textOf(word)}`, isStreaming: false }));
  await until(() => expect(second.seen()).toMatchObject(whole));
  expect(first.seen()).toHaveLength(2);
});

test("stop closes the model's connection, a 401 is an error, and the next send works", async () => {
  const { client, model, id, params } = await threadWithModel();
  model.script(
    { text: "写到一半", hold: true },
    { status: 401, error: `Wrong key ${API_KEY}` },
    { text: "好了", cutOff: true },
  );
  await client.send(id, "一");
  await until(async () => expect((await client.history(id))[1]?.content).toBe("写到一半"));
  expect(await client.call("stopTurn", { params })).toEqual({ stopped: true });
  await until(() => expect(model.requests[0]?.closed).toBe(true));
  expect(await answered(client, id)).toMatchObject({ content: "写到一半", extra: { stream: { userStopped: true } } });

  await client.send(id, "二");
  const errorFallback = {
    error_code: "MODEL_UNAUTHORIZED",
    rawError: "AI provider returned HTTP 401: Wrong key [REDACTED]",
  };
  expect(await answered(client, id)).toMatchObject({ variant: "error", isStreaming: false, extra: { errorFallback } });

  await client.send(id, "三");
  expect(await answered(client, id)).toMatchObject({ content: "好了", extra: { notices: [{ variant: "warning" }] } });
  expect(model.requests[2]?.userTexts).toEqual(["一", "二", "三"]);
  expect(model.requests[2]?.assistantTexts[0]).toMatch(/^写到一半\s+\(the person stopped/);
});

test("while a busy provider is asked again, the reply says so", async () => {
  const { client, model, id } = await threadWithModel();
  const told = deferred();
  model.script({ status: 503, error: "Overloaded" }, () => told.promise.then(() => ({ text: "好了。" })));
  const { seen } = await client.watch(id);
  await client.send(id, "你好");
  await until(() => expect(seen().at(-1)).toMatchObject({ content: "", metadata: { wasBusy: true } }));
  told.resolve();
  expect((await answered(client, id))?.content).toBe("好了。");
});

test("messages wait in order, once each; a stop pauses them, and a restart keeps them", async () => {
  const { client, model, id, params, restart } = await threadWithModel();
  model.script({ hold: true });
  model.fallback = ({ userTexts }) => ({ text: `答${userTexts.at(-1)}` });
  const first = await client.send(id, "一", { idempotencyKey: "once" });
  expect(await client.send(id, "一", { idempotencyKey: "once" })).toEqual({ ...first, status: "duplicate" });
  expect((await client.send(id, "二")).status).toBe("queued");
  const dropped = await client.send(id, "不要了");
  await client.send(id, "三");
  await client.call("removeQueued", { params: { id, entryId: dropped.userMessageId } });
  await expect(client.call("removeQueued", { params: { id, entryId: first.userMessageId } })).rejects.toThrow(
    "ALREADY_STARTED",
  );

  const socket = await client.connect();
  const paused = new Promise((resolve) => socket.on("queue_paused", resolve));
  await until(() => expect(model.requests).toHaveLength(1));
  await client.call("stopTurn", { params });
  expect(await paused).toMatchObject({ reason: "canceled", queue: [{ content: "二" }, { content: "三" }] });

  await restart();
  expect(await client.call("getQueue", { params })).toMatchObject({ paused: true, pauseReason: "restarted" });
  await client.call("continueQueue", { params });
  await answered(client, id);
  expect((await client.history(id)).map(({ content }) => content)).toEqual(["一", "", "二", "答二", "三", "答三"]);
});

test("the agent who is named or mentioned answers, and goes on answering", async () => {
  const { client, model, id } = await threadWithModel();
  model.fallback = { text: "好" };
  for (const [content, agentId] of [
    ["写信给 li@codex.com，@office 帮忙", "ombrelvarn"],
    ["@小理你好，再问 @opus", "codex"],
    ["继续 @opusx", "codex"],
  ] as const) {
    await client.send(id, content);
    expect((await answered(client, id))?.agentId, content).toBe(agentId);
  }
  expect(await client.call("getThread", { params: { id } })).toMatchObject({ title: "写信给 li@codex.com， 帮忙" });
  await expect(client.send(id, "喂", { targetAgentId: "nobody" })).rejects.toThrow("AGENT_NOT_FOUND");
});

test("a question that a restart has interrupted is added to the reply, and can still be answered", async () => {
  const { client, model, id, restart } = await threadWithModel();
  const question = { header: "配色", question: "用哪种配色？", options: [{ label: "公司蓝", description: "同去年" }] };
  const toolCalls = [{ name: "ask_user_question", input: { questions: [question] } }];
  model.script({ text: "先确认一件事。", toolCalls }, { text: "就用蓝色。" });
  await client.send(id, "做汇报");
  await until(async () => expect((await client.call("pendingQuestions", {})).pending).toHaveLength(1));
  await restart();
  const [reply, note] = (await client.history(id)).slice(-2);
  expect(reply?.content).toBe("先确认一件事。\n\n**用哪种配色？**\n\n- 公司蓝：同去年");
  expect(note?.content).toContain("直接回复即可继续");
  await client.send(id, "公司蓝");
  await answered(client, id);
  expect(model.requests.at(-1)?.assistantTexts.join()).toMatch(/先确认一件事.*用哪种配色？.*restarted/s);
});

test("a thread is named after a chip only until the person's first own words", async () => {
  const { client, model, id, params } = await threadWithModel();
  model.fallback = { text: "好" };
  const titles: string[] = [];
  for (const content of ["[[quick_action:幻灯片]]", "[[quick_action:幻灯片]] 三季度汇报\n华东 3.2 亿", "再短一点"]) {
    await client.send(id, content);
    await answered(client, id);
    titles.push((await client.call("getThread", { params })).title);
  }
  expect(titles).toEqual(["幻灯片", "三季度汇报", "三季度汇报"]);
});

test("an answer that ends on a full disk is stored once there is room", async () => {
  const { client, model, id } = await threadWithModel();
  const hold = deferred();
  model.script({ text: "写完了", hold: hold.promise });
  await client.send(id, "写一篇长文");
  await until(() => expect(model.requests).toHaveLength(1));
  const log = vi.spyOn(console, "error").mockReturnValue();
  const fail = () => {
    throw new Error("disk I/O error");
  };
  const disk = vi.spyOn(Store.prototype, "run").mockImplementation(fail);
  hold.resolve();
  await until(() => expect(disk).toHaveBeenCalled());
  await expect(client.send(id, "再写一篇")).rejects.toThrow("DISK_FULL");

  // Now the answer can be stored, but the thread's record can't.
  const threads = vi.spyOn(Store.prototype, "save").mockImplementation(fail);
  disk.mockRestore();
  await until(() => expect(threads).toHaveBeenCalled());
  model.script({ text: "又写完了" });
  expect(await client.send(id, "再写一篇")).toMatchObject({ status: "queued" });
  threads.mockRestore();
  log.mockRestore();
  await until(async () => expect((await client.history(id)).map(({ content }) => content)).toContain("又写完了"));
  expect((await client.history(id)).map(({ content }) => content)).toEqual([
    "写一篇长文",
    "写完了",
    "再写一篇",
    "又写完了",
  ]);
});

test("a backend whose disk is full can be stopped in the middle of an answer", async () => {
  const { client, model, id, restart } = await threadWithModel();
  const hold = deferred();
  onTestFinished(() => hold.resolve());
  model.script({ text: "写到一半", hold: hold.promise });
  await client.send(id, "写一篇长文");
  await until(() => expect(model.requests).toHaveLength(1));
  const log = vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(Store.prototype, "run").mockImplementationOnce(() => {
    throw new Error("disk I/O error");
  });
  await restart();
  expect(log).toHaveBeenCalledWith(expect.stringContaining("disk I/O error"));
  vi.restoreAllMocks();
  expect((await client.history(id)).at(-1)?.content).toContain("已中断");
});
