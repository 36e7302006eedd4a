import { expect, test, vi } from "vitest";
import { TINY_PNG } from "../../pptx-runtime/testing/index.ts";
import type { FollowUp } from "../../shared/conversation/index.ts";
import { deferred } from "../../shared/index.ts";
import { Store } from "../store/store.ts";
import { answered, threadWithModel, until } from "../testing/rig.ts";

async function runningTurn() {
  const rig = await threadWithModel();
  const { client, model, id } = rig;
  const held = deferred();
  model.script({ text: "初稿。", hold: held.promise });
  const { seen } = await client.watch(id);
  await client.send(id, "写一封信");
  await until(() => expect(seen()[1]?.content).toBe("初稿。"));
  const target = { id, invocationId: seen()[1]?.extra?.stream?.invocationId ?? "" };
  const followUp = (body: FollowUp) => client.call("sendFollowUp", { params: target, body });
  const receipt = async (clientMessageId: string) =>
    (await client.call("getFollowUp", { params: { ...target, clientMessageId } })).extra?.steering;
  return { ...rig, seen, followUp, receipt, goOn: () => held.resolve() };
}

test("follow-ups reach the running turn once, from the composer or the queue, and are stored as they were displayed", async () => {
  const { client, model, id, params, seen, followUp, receipt, goOn } = await runningTurn();
  const typed = await followUp({ clientMessageId: "a", content: "语气正式些" });
  expect(typed.extra?.steering?.status).toBe("accepted");
  expect((await followUp({ clientMessageId: "a", content: "语气正式些" })).id).toBe(typed.id);
  const { userMessageId } = await client.send(id, "附上这张图", {
    attachments: [await client.upload("a.png", TINY_PNG)],
  });
  await followUp({ clientMessageId: "b", content: "", queueEntryId: userMessageId });
  await expect(followUp({ clientMessageId: "c", content: "", queueEntryId: userMessageId })).rejects.toThrow(
    "ALREADY_STARTED",
  );

  model.script({ text: "改好了。" });
  goOn();
  await answered(client, id);
  expect(model.requests.map(({ userTexts }) => userTexts.join()).at(-1)).toMatch(/^写一封信.语气正式些.附上这张图/s);
  expect(model.requests.map(({ images }) => images.length)).toEqual([0, 1]);
  const history = await client.history(id);
  expect(history.map(({ content }) => content)).toEqual(["写一封信", "初稿。\n\n改好了。", "语气正式些", "附上这张图"]);
  expect(history[1]?.extra?.steeringSegments?.boundaries).toMatchObject([
    { inputId: typed.id, contentOffset: 3 },
    { inputId: userMessageId, contentOffset: 3 },
  ]);
  await until(() => expect(seen()).toEqual(history));
  expect(await receipt("a")).toMatchObject({ status: "applied" });
  expect((await client.call("getQueue", { params })).queue).toEqual([]);
  await expect(followUp({ clientMessageId: "d", content: "太晚了" })).rejects.toThrow("TURN_ENDED");
  await expect(receipt("d")).rejects.toThrow("NOT_FOUND");
});

test("a follow-up that couldn't be stored on a full disk is stored at the end of the turn", async () => {
  const { client, model, id, followUp, receipt, goOn } = await runningTurn();
  await followUp({ clientMessageId: "a", content: "语气正式些" });
  const log = vi.spyOn(console, "error").mockReturnValue();
  const disk = vi.spyOn(Store.prototype, "run").mockImplementation(() => {
    throw new Error("disk I/O error");
  });
  const hold = deferred();
  model.script({ text: "改好了。", hold: hold.promise });
  goOn();
  await until(() => expect(model.requests.at(-1)?.userTexts.join()).toContain("语气正式些"));
  disk.mockRestore();
  log.mockRestore();
  expect(await receipt("a")).toMatchObject({ status: "accepted" });
  hold.resolve();
  await answered(client, id);
  expect(await receipt("a")).toMatchObject({ status: "applied" });
});

test("a form that is added from the queue keeps its values and its key", async () => {
  const { client, id, followUp } = await runningTurn();
  const carried = { idempotencyKey: "form", agentContent: "天数 3" };
  const { userMessageId } = await client.send(id, "已提交", carried);
  const { extra } = await followUp({ clientMessageId: "a", content: "", queueEntryId: userMessageId });
  expect(extra).toMatchObject(carried);
});

test.each(["stopped", "interrupted"])(
  "a follow-up whose turn is %s before is reported as not applied",
  async (reason) => {
    const { client, params, followUp, receipt, restart } = await runningTurn();
    await followUp({ clientMessageId: "a", content: "再短一点" });
    await (reason === "stopped" ? client.call("stopTurn", { params }) : restart());
    expect(await receipt("a")).toMatchObject({ status: "not_applied", reason });
  },
);
