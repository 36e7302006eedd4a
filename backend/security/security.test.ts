import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { answered, type Call, startRig, temporaryFolder, threadWithModel, until } from "../testing/rig.ts";

const DAY_MS = 86_400_000;

test("lasting decisions of the person are applied without a question, and can't be circumvented", async () => {
  const { client, projectPath, begin, outputs, run } = await threadWithModel();
  const outside = temporaryFolder();
  for (const path of [join(outside, "a"), join(projectPath, "b")]) writeFileSync(path, "mine");
  const read: Call = ["read_file", { path: join(outside, "a") }];
  const write: Call = ["write_file", { path: "b", content: "theirs" }];
  const forbidden = expect.stringContaining("settings forbid this");
  const policy = { params: { id: "read-outside" }, body: { enabled: true } };
  const waiting = async () => (await client.call("pendingAuthorizations", {})).pending.length;

  await begin([read]);
  await until(async () => expect(await waiting()).toBe(1));
  expect((await client.call("setSecurityPolicy", policy)).policies).toContainEqual(
    expect.objectContaining({ id: "read-outside", enabled: true }),
  );
  expect(await outputs()).toEqual([forbidden]);
  await client.call("changeApprovalSettings", { body: { workspaceRwEnabled: true } });
  expect(await run(read, write)).toEqual([forbidden, "Wrote b."]);

  await client.call("changeApprovalSettings", { body: { approvalBarEnabled: false } });
  expect(await run(read)).toEqual([forbidden]);
  await client.call("setSecurityPolicy", { ...policy, body: { enabled: false } });
  expect(await run(read, ["read_file", { path: "../../backend/store.db" }])).toEqual([
    "mine",
    expect.stringContaining("outside the project"),
  ]);
  await expect(client.call("setSecurityPolicy", { ...policy, params: { id: "read" } })).rejects.toThrow("404");
});

test("conversations leave the trash after thirty days, once the person wants that", async () => {
  const { client, restart } = await startRig();
  const trashed = async (title: string) => {
    const { id } = await client.newThread();
    await client.call("changeThread", { params: { id }, body: { title } });
    await client.call("deleteThread", { params: { id } });
  };
  const now = Date.now();
  const clock = vi.spyOn(Date, "now").mockReturnValue(now - 31 * DAY_MS);
  await trashed("旧报价 A%");
  clock.mockReturnValue(now);
  await trashed("新报价");
  const inTrash = async () =>
    (await client.call("listThreads", { query: { deleted: "true" } })).threads.map(({ title }) => title);
  await restart();
  expect(await inTrash()).toHaveLength(2);
  await client.call("setAutoCleanup", { body: { autoCleanupEnabled: true } });
  expect(await inTrash()).toEqual(["新报价"]);

  const found = (search: string, page = 1) => client.call("cleanupRecords", { query: { search, page } });
  expect(await found("a%")).toMatchObject({ total: 1, records: [{ title: "旧报价 A%", cleanedAt: now }] });
  expect(await found("", 2)).toEqual({ total: 1, records: [] });
  expect((await found("新")).total).toBe(0);
});

test("agents are told of votes in the thread, in all threads or not at all, as the person has set it", async () => {
  const { client, model, id } = await threadWithModel();
  model.fallback = ({ userTexts }) => ({ text: `答${userTexts.at(-1)}` });
  await client.send(id, "一");
  const messageId = (await answered(client, id))?.id ?? "";
  await client.call("submitFeedback", { body: { messageId, vote: "down", reason: "太长了" } });
  const other = await client.newThread();
  for (const [selfEvolution, here, elsewhere] of [
    ["thread", true, false],
    ["everywhere", true, true],
    ["off", false, false],
  ] as const) {
    await client.call("setSelfEvolution", { body: { selfEvolution } });
    for (const [threadId, isTold] of [
      [id, here],
      [other.id, elsewhere],
    ] as const) {
      await client.send(threadId, "再来");
      await answered(client, threadId);
      expect(model.requests.at(-1)?.system?.includes("太长了")).toBe(isTold);
    }
  }
});
