import { expect, test } from "vitest";
import { answered, threadWithModel, until } from "../testing/rig.ts";

test("a deleted exchange leaves the history, the search, the title and the model's memory", async () => {
  const { client, model, id } = await threadWithModel();
  const remove = (messageId = "") => client.call("deleteExchange", { params: { id, messageId } });
  model.script({ text: "记住了密码" }, { text: "收到表单" }, { hold: true }, { text: "好" });
  await client.send(id, "密码是 4471", { idempotencyKey: "once" });
  const first = await answered(client, id);
  const attachments = [await client.upload("预算.txt", "三十万")];
  await client.send(id, "提交", { agentContent: "城市：上海", attachments });
  await answered(client, id);

  await client.send(id, "再想想");
  await until(() => expect(model.requests).toHaveLength(3));
  await expect(remove(first?.id)).rejects.toThrow("TURN_RUNNING");
  await client.call("stopTurn", { params: { id } });

  expect((await remove(first?.id)).messageIds).toHaveLength(2);
  await expect(remove(first?.id)).rejects.toThrow("NOT_FOUND");
  expect((await client.history(id)).map(({ content }) => content)).toEqual(["提交", "收到表单", "再想想", ""]);
  expect((await client.call("listThreads", { query: { search: "密码" } })).threads).toEqual([]);

  await client.send(id, "继续", { idempotencyKey: "once" });
  await answered(client, id);
  const request = model.requests.at(-1);
  expect(request?.userTexts).toEqual([expect.stringMatching(/^城市：上海.*input\/预算\.txt/s), "再想想", "继续"]);
  expect(JSON.stringify(request?.body)).toContain("收到表单");
  expect(JSON.stringify(request?.body)).not.toMatch(/4471|记住了/);
});
