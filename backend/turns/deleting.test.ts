import { expect, test } from "vitest";
import { answered, threadWithModel, until } from "../testing/rig.ts";

test("a deleted exchange leaves the history, the search, the title and the model's memory", async () => {
  const { client, model, id } = await threadWithModel();
  const remove = (messageId = "") => client.call("deleteExchange", { params: { id, messageId } });
  model.script(
    { text: "记住了密码" },
    { toolCalls: [{ name: "read_file", input: { path: "input/预算.txt" } }] },
    { text: "收到表单" },
    { hold: true },
    { text: "好" },
  );
  await client.send(id, "密码是 4471", { idempotencyKey: "once" });
  const first = await answered(client, id);
  const attachments = [await client.upload("预算.txt", "三十万")];
  await client.send(id, "提交", { agentContent: "城市：上海", attachments });
  await answered(client, id);

  await client.send(id, "再想想");
  await until(() => expect(model.requests).toHaveLength(4));
  await expect(remove(first?.id)).rejects.toThrow("TURN_RUNNING");
  await client.call("stopTurn", { params: { id } });

  expect((await remove(first?.id)).messageIds).toHaveLength(2);
  await expect(remove(first?.id)).rejects.toThrow("NOT_FOUND");
  expect((await client.history(id)).map(({ content }) => content)).toEqual(["提交", "收到表单", "再想想", ""]);
  expect((await client.call("listThreads", { query: { search: "密码" } })).threads).toEqual([]);

  await client.send(id, "继续", { idempotencyKey: "once" });
  await answered(client, id);
  const request = model.requests.at(-1);
  expect(request?.userTexts).toEqual([
    expect.stringMatching(/^城市：上海.*input\/预算\.txt/s),
    "再想想",
    expect.stringMatching(/^继续\n\n\[They want you to go on/),
  ]);
  expect(JSON.stringify(request?.body)).toContain("收到表单");
  expect(request?.toolOutputs).toEqual(["三十万"]);
  expect(JSON.stringify(request?.body)).not.toMatch(/4471|记住了/);
});

test("a repeated question replaces the previous one, unless that had a result", async () => {
  const { client, model, id } = await threadWithModel();
  const refused = { status: 401, error: "Wrong key" };
  const again = async (replaces = "") => {
    await client.send(id, "做总结", { replaces });
    await answered(client, id);
    return (await client.history(id)).filter(({ type }) => type === "user");
  };
  model.script(refused, { toolCalls: [{ name: "list_files" }] }, refused, { text: "好" });
  const [first] = await again();
  const [second, ...others] = await again(first?.id);
  expect([second?.id === first?.id, others.length]).toEqual([false, 0]);
  expect(await again(second?.id)).toHaveLength(2);
  expect(model.requests.at(-1)?.userTexts).toEqual(["做总结", "做总结"]);
});

test("after an answer was deleted, the model is still told which files it has changed", async () => {
  const { client, model, id, run } = await threadWithModel();
  const write = (name: string) => ["write_file", { path: `output/${name}.md`, content: name }] as const;
  await run(write("周报"), write("月报"));
  await run(write("年报"));
  model.script({ text: "换好了" }, { text: "接着写" });
  const questions = async () => (await client.history(id)).filter(({ type }) => type === "user");
  const [, second] = await questions();
  await client.send(id, "换个写法", { rewords: second?.id });
  await answered(client, id);
  const [first] = await questions();
  await client.call("deleteExchange", { params: { id, messageId: first?.id ?? "" } });
  await client.send(id, "接着写");
  await answered(client, id);
  expect(model.requests.at(-1)?.assistantTexts).toEqual([
    expect.stringContaining("changed 周报.md, 月报.md. Its edits still stand"),
    expect.stringContaining("changed 年报.md."),
    "换好了",
  ]);
});

test("a question that is asked again is answered before queued messages, and its answer replaces the previous one", async () => {
  const { client, model, id } = await threadWithModel();
  model.script({ text: "好", hold: true });
  const { userMessageId } = await client.send(id, "写周报");
  await client.send(id, "再译成英文");
  await until(() => expect(model.requests).toHaveLength(1));
  await client.call("stopTurn", { params: { id } });
  model.fallback = ({ userTexts }) => ({ text: `答${userTexts.at(-1)}` });
  await client.send(id, "写月报", { rewords: userMessageId });
  await until(async () => expect(await client.history(id)).toHaveLength(4));
  await answered(client, id);
  expect((await client.history(id)).map(({ content }) => content)).toEqual([
    "写月报",
    "答写月报",
    "再译成英文",
    "答再译成英文",
  ]);
  expect(model.requests.at(-1)?.userTexts).toEqual(["写月报", "再译成英文"]);
});
