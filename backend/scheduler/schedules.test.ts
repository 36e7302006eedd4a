import { setTimeout } from "node:timers/promises";
import { expect, onTestFinished, test, vi } from "vitest";
import type { ScheduleSettings, ScheduleTrigger } from "../../shared/conversation/index.ts";
import { Store } from "../store/store.ts";
import { nextAuthorization, threadWithModel, until } from "../testing/rig.ts";

const HOUR_MS = 3_600_000;
const EACH_SECOND: ScheduleTrigger = { type: "interval", ms: 1000 };

async function startSchedules() {
  const rig = await threadWithModel();
  const { client, model } = rig;
  model.fallback = ({ userTexts }) => ({ text: `答${userTexts.length}` });
  const create = (change: Partial<ScheduleSettings> = {}) =>
    client.call("createSchedule", {
      body: { taskName: "周报", prompt: "写周报", trigger: EACH_SECOND, enabled: true, sessionId: null, ...change },
    });
  const find = async (id: string) => (await client.call("schedules", {})).tasks.find((task) => task.id === id)!;
  const change = (id: string, body: Partial<ScheduleSettings>) =>
    client.call("changeSchedule", { params: { id }, body });
  const runs = async (taskId: string) =>
    (await client.call("scheduleRuns", { query: { taskId } })).runs.map(({ outcome }) => outcome);
  return { ...rig, create, find, change, runs };
}

/** Changes the backend's clock. Timers aren't affected. */
function moveClock(ms: number): void {
  const moved = Date.now() + ms;
  vi.useFakeTimers({ toFake: ["Date"], now: moved });
  onTestFinished(() => void vi.useRealTimers());
}

test("a task creates its own thread, uses it for each run, and creates another one if that was deleted", async () => {
  const { client, model, create, find, change, runs } = await startSchedules();
  const { id } = await create();
  // A slow computer may skip one of them.
  const completed = async () => (await runs(id)).filter((outcome) => outcome === "completed").length;
  await until(async () => expect(await completed()).toBeGreaterThan(1));
  await change(id, { enabled: false });
  await until(async () => expect(await runs(id)).not.toContain("running"));
  const { deliveryThreadId: threadId = "", threadTitle, nextFireAt, effectiveEnabled } = await find(id);
  expect({ threadTitle, nextFireAt, effectiveEnabled }).toEqual({ threadTitle: "周报", effectiveEnabled: false });
  expect((await client.history(threadId)).slice(0, 4).map(({ content }) => content)).toEqual([
    "写周报",
    "答1",
    "写周报",
    "答2",
  ]);
  expect(model.requests[0]?.userTexts[0]).toMatch(/写周报.*schedule nothing/s);

  await client.call("deleteThread", { params: { id: threadId } });
  const afterwards = await find(id);
  expect(afterwards).toMatchObject({ lastRun: { outcome: (await runs(id))[0] }, triggerState: "active" });
  for (const task of [afterwards, afterwards.lastRun]) expect(JSON.stringify(task)).not.toContain(threadId);
  await client.call("runSchedule", { params: { id } });
  await until(async () => expect((await runs(id))[0]).toBe("completed"));
  expect((await find(id)).deliveryThreadId).not.toBe(threadId);
});

test("a run that waits for the person doesn't delay others, and can be stopped", async () => {
  const { client, model, id: sessionId, create, runs, restart } = await startSchedules();
  model.fallback = ({ userTexts }) =>
    userTexts.at(-1)?.startsWith("等") ? { text: "稍等", hold: true } : { text: "好" };
  const waiting = await create({ prompt: "等我", sessionId });
  await until(async () => expect(await runs(waiting.id)).toEqual(["skipped", "running"]));
  const other = await create({ prompt: "不等" });
  await until(async () => expect((await runs(other.id)).at(-1)).toBe("completed"));
  await expect(client.call("runSchedule", { params: { id: waiting.id } })).rejects.toThrow("SCHEDULE_RUNNING");
  expect(await client.history(sessionId)).toHaveLength(2);

  await client.call("stopTurn", { params: { id: sessionId } });
  await until(async () => expect(await runs(waiting.id)).toContain("stopped"));
  await until(async () => expect(await runs(waiting.id)).toContain("running"));
  await restart();
  await until(async () => expect(await runs(waiting.id)).toEqual(expect.arrayContaining(["interrupted", "running"])));
});

test("a run that is still queued after a stop starts at the task's next time, but is dropped by a restart", async () => {
  const { client, model, id: sessionId, params, create, change, runs, restart } = await startSchedules();
  const waitInQueue = async () => {
    const before = model.requests.length;
    model.script({ hold: true });
    await client.send(sessionId, "先等我");
    await until(() => expect(model.requests).toHaveLength(before + 1));
  };
  await waitInQueue();
  const { id } = await create({ sessionId });
  await until(async () => expect(await runs(id)).toContain("running"));
  await client.call("stopTurn", { params });
  await until(async () => expect(await runs(id)).toContain("completed"));

  await change(id, { enabled: false });
  await until(async () => expect(await runs(id)).not.toContain("running"));
  await waitInQueue();
  await client.call("runSchedule", { params: { id } });
  await restart();
  expect((await runs(id))[0]).toBe("skipped");
  expect((await client.call("getQueue", { params })).queue).toEqual([]);
});

test("a run counts as stopped if its prompt is removed from the queue, also for a task that runs only once", async () => {
  const { client, model, id: sessionId, params, create, runs } = await startSchedules();
  model.script({ hold: true });
  await client.send(sessionId, "先等我");
  const { id } = await create({ sessionId, trigger: { type: "once", fireAt: Date.now() + HOUR_MS } });
  await client.call("runSchedule", { params: { id } });
  expect(await runs(id)).toEqual(["running"]);
  await client.call("clearQueue", { params });
  expect(await runs(id)).toEqual(["stopped"]);
});

test("a task runs even if the thread's queue is paused, and the queue stays paused until the person sends a message", async () => {
  const { client, model, id: sessionId, params, create, runs, restart } = await startSchedules();
  model.script({ hold: true });
  await client.send(sessionId, "一");
  await client.send(sessionId, "二");
  await until(() => expect(model.requests).toHaveLength(1));
  await restart();

  const trigger: ScheduleTrigger = { type: "interval", ms: HOUR_MS };
  const [first, second] = [
    await create({ sessionId, trigger }),
    await create({ sessionId, trigger, prompt: "写月报" }),
  ];
  model.script({ text: "周报", hold: true });
  await client.call("runSchedule", { params: first });
  await client.call("runSchedule", { params: second });
  await until(() => expect(model.requests).toHaveLength(2));
  await client.call("stopTurn", { params });
  await until(async () => expect(await runs(second.id)).toEqual(["completed"]));
  expect(await client.call("getQueue", { params })).toMatchObject({ paused: true, queue: [{ content: "二" }] });

  await client.send(sessionId, "三");
  await until(async () => expect((await client.call("getQueue", { params })).queue).toEqual([]));
  const said = (await client.history(sessionId)).filter(({ type }) => type === "user");
  expect(said.map(({ content }) => content)).toEqual(["一", "写周报", "写月报", "二", "三"]);
});

test("a missed task runs once afterwards, unless its next time is near or it is long past", async () => {
  const { client, create, find, runs, restart } = await startSchedules();
  const now = new Date();
  const daily = (hours: number): ScheduleTrigger => {
    const time = new Date(now.getTime() + hours * HOUR_MS);
    return { type: "cron", expression: `${time.getUTCMinutes()} ${time.getUTCHours()} * * *`, timezone: "UTC" };
  };
  const once = (hours: number): ScheduleTrigger => ({ type: "once", fireAt: now.getTime() + hours * HOUR_MS });
  // After two days and five hours, these tasks were due 5, 23.5, 20 and 30 hours ago.
  const tasks: { readonly id: string }[] = [];
  for (const trigger of [daily(24), daily(5.5), once(33), once(23)]) tasks.push(await create({ trigger }));
  moveClock(53 * HOUR_MS);
  await restart();
  const outcomes = () => Promise.all(tasks.map(({ id }) => runs(id)));
  await until(async () => expect(await outcomes()).toEqual([["completed"], ["skipped"], ["completed"], ["skipped"]]));
  expect(await find(tasks[0]!.id)).toMatchObject({ triggerState: "active", enabled: true });
  expect(await find(tasks[2]!.id)).toMatchObject({ triggerState: "ended", effectiveEnabled: false });
  const [skipped] = (await client.call("scheduleRuns", { query: { taskId: tasks[3]!.id } })).runs;
  expect(skipped).toMatchObject({ startedAt: now.getTime() + 23 * HOUR_MS, reason: expect.stringContaining("休眠") });
});

test("a computer that wakes gets its network back before a missed task runs", async () => {
  const { create, runs } = await startSchedules();
  // The clock is stopped, so that the task isn't due before the computer sleeps.
  moveClock(0);
  const { id } = await create({ trigger: { type: "once", fireAt: Date.now() + 100 } });
  moveClock(HOUR_MS);
  const wokenAt = performance.now();
  await until(async () => expect(await runs(id)).toEqual(["completed"]));
  expect(performance.now() - wokenAt).toBeGreaterThan(9000);
});

test("a task's next time is corrected after the computer's clock was wrongly ahead", async () => {
  const { create, find, restart } = await startSchedules();
  moveClock(20 * 24 * HOUR_MS);
  const { id, nextFireAt = 0 } = await create({ trigger: { type: "cron", expression: "0 9 * * 1" } });
  vi.useRealTimers();
  await restart();
  expect(nextFireAt - (await find(id)).nextFireAt!).toBeGreaterThan(13 * 24 * HOUR_MS);
});

test("a task that fails because of a full disk isn't repeated without a pause", async () => {
  const { create, change, runs } = await startSchedules();
  const { id } = await create();
  const log = vi.spyOn(console, "error").mockReturnValue();
  const disk = vi.spyOn(Store.prototype, "save").mockImplementation(() => {
    throw new Error("disk I/O error");
  });
  await until(() => expect(disk).toHaveBeenCalled());
  disk.mockClear();
  await setTimeout(300);
  expect(disk.mock.calls.length).toBeLessThan(5);
  disk.mockRestore();
  log.mockRestore();
  await change(id, { prompt: "写月报" });
  await until(async () => expect(await runs(id)).toContain("completed"));
});

test("a deleted thread, a missing model and a past time each lead to a defined state of the task", async () => {
  const { client, id: sessionId, params, create, find, change } = await startSchedules();
  const trigger: ScheduleTrigger = { type: "interval", ms: HOUR_MS };
  const { id } = await create({ sessionId, trigger });
  await client.call("deleteThread", { params });
  expect(await find(id)).toMatchObject({ triggerState: "thread-deleted", effectiveEnabled: false, enabled: true });
  await expect(client.call("runSchedule", { params: { id } })).rejects.toThrow("THREAD_NOT_FOUND");
  await client.call("restoreThread", { params });
  expect(await find(id)).toMatchObject({ triggerState: "active", effectiveEnabled: true });

  for (const { id: model } of (await client.call("listModels", {})).models)
    await client.call("deleteModel", { params: { id: model } });
  await expect(client.call("runSchedule", { params: { id } })).rejects.toThrow("NO_MODEL");
  const [failed] = (await client.call("scheduleRuns", { query: {} })).runs;
  expect(failed).toMatchObject({ outcome: "failed", reason: expect.stringContaining("模型") });
  const socket = await client.connect();
  const told = new Promise((resolve) => socket.on("schedule_failed", resolve));
  const unattended = await create({ taskName: "早报" });
  expect(await told).toEqual({ taskName: "早报", reason: failed?.reason });
  await client.call("deleteSchedule", { params: { id: unattended.id } });

  await expect(change(id, { trigger: { type: "once", fireAt: Date.now() - 1 } })).rejects.toThrow("SCHEDULE_ENDED");
  await expect(create({ trigger: { type: "cron", expression: "0 0 31 2 *" } })).rejects.toThrow("SCHEDULE_ENDED");
  await expect(create({ sessionId: "nobody" })).rejects.toThrow("THREAD_NOT_FOUND");
  await client.call("deleteSchedule", { params: { id } });
  expect((await client.call("schedules", {})).tasks).toEqual([]);
});

test("an agent plans a task once the person has seen it, and changes and removes it as they say", async () => {
  const { client, id: threadId, run, find } = await startSchedules();
  const words = { taskName: "周一汇总", prompt: "汇总上周的进展" };
  const planned = run(
    ["create_scheduled_task", { ...words, cron: "0 9 * * 1", inMinutes: 5 }],
    ["create_scheduled_task", { ...words, cron: "0 9 * * 1", until: "2099-01-01 00:00" }],
  );
  const answer = async (shown: string, granted = true) => {
    const { requestId, context } = await nextAuthorization(client);
    expect(context).toBe(shown);
    await client.call("answerAuthorization", { body: { requestId, granted, scope: "once" } });
  };
  expect((await client.call("schedules", {})).tasks).toEqual([]);
  await answer("周一汇总\n每周一 09:00，到 2099-01-01 00:00 为止\n汇总上周的进展");
  const [unclear, made = ""] = await planned;
  expect(unclear).toContain("exactly one of");
  expect(made).toMatch(/"nextRun":"\d{4}-\d\d-\d\d 09:00"/);
  const [{ id } = { id: "" }] = (await client.call("schedules", {})).tasks;
  expect(await find(id)).toMatchObject({
    deliveryThreadId: threadId,
    trigger: { expression: "0 9 * * 1", timezone: expect.any(String), endAt: new Date(2099, 0, 1).getTime() },
  });

  const changed = run(
    ["list_scheduled_tasks", {}],
    ["update_scheduled_task", { id, at: "2099-03-01 08:30", taskName: "三月汇总" }],
  );
  await answer("三月汇总\n2099-03-01 08:30\n汇总上周的进展");
  expect((await changed)[0]).toContain(id);
  expect(await find(id)).toMatchObject({
    display: { label: "三月汇总", description: words.prompt },
    trigger: { type: "once" },
    nextFireAt: new Date(2099, 2, 1, 8, 30).getTime(),
  });
  for (const [granted, left] of [
    [false, 1],
    [true, 0],
  ] as const) {
    const ended = run(["delete_scheduled_task", { id }]);
    await answer("三月汇总\n2099-03-01 08:30", granted);
    await ended;
    expect((await client.call("schedules", {})).tasks).toHaveLength(left);
  }
});
