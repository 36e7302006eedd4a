import { expect, test } from "vitest";
import { answered, filesHolding, startRig, until } from "../testing/rig.ts";

test("history comes by pages, and search finds titles and words", async () => {
  const { client, model } = await startRig();
  const { id } = await client.newThread();
  await expect(client.send(id, "早")).rejects.toThrow("NO_MODEL");
  await client.addModel(model.url);
  await client.call("changeThread", { params: { id }, body: { title: " 周报 ", pinned: true } });
  model.fallback = ({ userTexts }) => ({ text: `Q${userTexts.length} 涨了 5%` });
  for (const content of ["一", "二", "三"]) await client.send(id, content);
  await answered(client, id);
  const other = await client.newThread();

  const newest = await client.call("listMessages", { params: { id }, query: { limit: 3 } });
  const older = await client.call("listMessages", {
    params: { id },
    query: { limit: 3, before: newest.messages[0]?.id },
  });
  expect([newest.hasMore, older.hasMore]).toEqual([true, false]);
  expect([...older.messages, ...newest.messages]).toEqual(await client.history(id));

  const found = async (search: string) =>
    (await client.call("listThreads", { query: { search } })).threads.map(({ id }) => id);
  expect(await Promise.all(["", "周报", "q2", "%", "_"].map(found))).toEqual([[other.id, id], [id], [id], [id], []]);
  const { saying } = await client.call("listThreads", { query: { search: "涨了" } });
  expect(saying).toEqual([{ threadId: id, passage: "Q3 涨了 5%" }]);
  expect(await client.call("markThreadRead", { params: { id } })).toMatchObject({
    title: "周报",
    pinned: true,
    unreadCount: 0,
  });
});

test("a thread is stopped when it is moved to the trash, can be restored, and is erased when it is deleted there", async () => {
  const { client, model, dataRoot, restart } = await startRig();
  await client.addModel(model.url);
  const params = { id: (await client.newThread()).id };
  model.script({ text: "机密数字", hold: true });
  await client.send(params.id, "一");
  await client.send(params.id, "二");
  await until(async () => expect((await client.history(params.id))[1]?.content).toBe("机密数字"));
  await expect(client.call("purgeThread", { params })).rejects.toThrow("NOT_IN_TRASH");

  await client.call("deleteThread", { params });
  await until(() => expect(model.requests).toMatchObject([{ closed: true }]));
  await expect(client.send(params.id, "三")).rejects.toThrow("THREAD_NOT_FOUND");
  expect((await client.call("listThreads", {})).threads).toEqual([]);
  expect((await client.call("listThreads", { query: { deleted: "true" } })).threads).toMatchObject([params]);

  expect(await client.call("restoreThread", { params })).not.toHaveProperty("deletedAt");
  expect(await client.history(params.id)).toHaveLength(2);
  expect(await client.call("getQueue", { params })).toMatchObject({ paused: true, queue: [{ content: "二" }] });
  await client.call("deleteThread", { params });
  expect(await client.call("continueQueue", { params })).toMatchObject({ activeInvocations: [] });
  await client.call("purgeThread", { params });
  await expect(client.history(params.id)).rejects.toThrow("THREAD_NOT_FOUND");
  await restart();
  expect(filesHolding(dataRoot, "机密数字")).toEqual([]);
});
