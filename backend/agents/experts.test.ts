import { expect, test } from "vitest";
import { TINY_PNG } from "../../pptx-runtime/testing/index.ts";
import { answered, threadWithModel, until } from "../testing/rig.ts";

test("an expert answers with its own model, can be changed, and its name and picture remain after it was deleted", async () => {
  const { client, model, id, restart } = await threadWithModel();
  model.fallback = { text: "好" };
  const { accountRef } = await client.addModel(model.url, { models: [{ name: "large" }] });
  const made = await client.call("createExpert", {
    body: { displayName: " 报销专家 ", personality: "先给结论。", defaultModel: "large", accountRef, avatar: "票" },
  });
  expect(made).toMatchObject({ displayName: "报销专家", mentionPatterns: ["@报销专家"], source: "runtime" });
  await client.call("createExpert", { body: { displayName: "报销" } });

  await restart();
  await client.send(id, "请@报销专家看看", { model: "small" });
  expect(await answered(client, id)).toMatchObject({ agentId: made.id, metadata: { model: "large" } });
  expect(model.requests[0]).toMatchObject({ model: "large", system: expect.stringMatching(/报销专家.*先给结论。/s) });

  // The model gets another name, which is also changed for the expert. After it is deleted, the expert uses the
  // thread's model.
  const params = { id: made.id };
  const large = (await client.call("listModels", {})).models.find(({ name }) => name === "large")!;
  await client.call("changeModel", { params: { id: large.id }, body: { name: "larger" } });
  expect(await client.call("changeAgent", { params, body: { displayName: "差旅专家" } })).toMatchObject({
    displayName: "差旅专家",
    personality: "先给结论。",
    defaultModel: "larger",
  });
  await client.call("deleteModel", { params: { id: large.id } });
  await client.send(id, "继续");
  expect(await answered(client, id)).toMatchObject({ agentId: made.id, metadata: { model: "small" } });

  await client.call("deleteAgent", { params });
  const { agents, formerAgents } = await client.call("agents", {});
  expect(agents.map(({ displayName }) => displayName)).not.toContain("差旅专家");
  expect(formerAgents).toEqual([{ id: made.id, displayName: "差旅专家", avatar: "票", color: expect.anything() }]);
  await client.send(id, "还在吗");
  expect(await answered(client, id)).toMatchObject({ agentId: "ombrelvarn" });
});

test("a message in the queue is answered by another agent if its expert was deleted", async () => {
  const { client, model, id, params } = await threadWithModel();
  model.fallback = { text: "好" };
  const expert = await client.call("createExpert", { body: { displayName: "预算专家" } });
  model.script({ hold: true });
  await client.send(id, "一");
  await until(() => expect(model.requests).toHaveLength(1));
  await client.send(id, "二", { targetAgentId: expert.id });
  await client.call("deleteAgent", { params: { id: expert.id } });
  await client.call("stopTurn", { params });
  await client.call("continueQueue", { params });
  const notices = [{ variant: "warning", content: expect.stringContaining("已召唤的专家「预算专家」当前不可用") }];
  expect(await answered(client, id)).toMatchObject({ agentId: "ombrelvarn", content: "好", extra: { notices } });
});

test("an expert gets as much of the thread as its budget allows, and other agents still get everything", async () => {
  const { client, model, id } = await threadWithModel();
  const expert = await client.call("createExpert", {
    body: {
      displayName: "短记忆",
      contextBudget: { maxPromptTokens: 50_000, maxContextTokens: 400, maxMessages: 3, maxContentLengthPerMsg: 6 },
    },
  });
  for (const n of [1, 2, 3]) {
    model.script({ text: `答${n}` });
    await client.send(id, `第${n}问，说来话长`);
    await answered(client, id);
  }
  const asked = async (targetAgentId: string) => {
    model.script({ toolCalls: [{ name: "list_files", input: {} }] }, { text: "好" });
    await client.send(id, "现在呢，请完整回答", { targetAgentId });
    await answered(client, id);
    return model.requests.at(-1)!.userTexts;
  };
  // With three messages, the first one would be an answer.
  expect(await asked(expert.id)).toEqual([
    expect.stringMatching(/^第3问，说来…$/),
    expect.stringContaining("完整回答"),
  ]);
  expect(await asked("codex")).toHaveLength(5);
});

test("an expert that can't see has another model look at pictures, once each", async () => {
  const { client, model, id } = await threadWithModel();
  const { accountRef } = await client.addModel(model.url, { models: [{ name: "eye" }] });
  const expert = await client.call("createExpert", {
    body: { displayName: "报销专家", imageModel: "eye", imageAccountRef: accountRef },
  });
  let sees = true;
  model.fallback = ({ images, toolOutputs }) => {
    if (images.length > 0) return sees ? { text: "一张发票，合计 128 元" } : { status: 400 };
    return toolOutputs.length > 0 ? { text: "好" } : { toolCalls: [{ name: "list_files", input: {} }] };
  };
  const send = async () =>
    client.send(id, "这是多少钱？", {
      targetAgentId: expert.id,
      attachments: [await client.upload("发票.png", TINY_PNG)],
    });
  await send();
  expect((await answered(client, id))?.content).toBe("好");
  expect(model.requests.map(({ model: name, images }) => [name, images.length])).toEqual([
    ["eye", 1],
    ["small", 0],
    ["small", 0],
  ]);
  expect(model.requests.at(-1)?.userTexts.at(-1)).toMatch(
    /这是多少钱？.*<picture>\n一张发票，合计 128 元\n<\/picture>/s,
  );

  // If the picture can't be described, the answer doesn't fail, and the model isn't made to guess.
  sees = false;
  await send();
  await answered(client, id);
  expect(model.requests.at(-1)?.userTexts.at(-1)).toContain("do not guess");
  expect(model.requests.filter(({ images }) => images.length > 0)).toHaveLength(2);
});

test("two agents can't have the same name, and only some fields of built-in agents can be changed", async () => {
  const { client } = await threadWithModel();
  await client.call("createExpert", { body: { displayName: "Tax" } });
  for (const displayName of ["tax", "小码", "通用智能体"]) {
    await expect(client.call("createExpert", { body: { displayName } }), displayName).rejects.toThrow("NAME_TAKEN");
  }
  for (const body of [{ displayName: "a@b" }, { displayName: " " }, { displayName: "甲", avatar: "/api/logout" }]) {
    await expect(client.call("createExpert", { body }), JSON.stringify(body)).rejects.toThrow("INVALID_REQUEST");
  }
  const params = { id: "codex" };
  const changed = await client.call("changeAgent", { params, body: { displayName: "小助手", personality: "急躁" } });
  expect(changed).toMatchObject({
    displayName: "小助手",
    personality: "温暖亲切，富有耐心。",
    mentionPatterns: expect.arrayContaining(["@小助手", "@通用智能体"]),
  });
  await client.call("changeAgent", { params, body: { displayName: "通用智能体" } });
  await expect(client.call("deleteAgent", { params })).rejects.toThrow("AGENT_BUILT_IN");
  await expect(client.call("expertMarket", {})).rejects.toThrow("501");
});

test("experts and teams list the connectors that they need, also after these were renamed", async () => {
  const { client } = await threadWithModel();
  const connector = await client.call("createConnector", {
    body: { name: "库存", transport: "http", url: "http://127.0.0.1:9/mcp" },
  });
  const expert = await client.call("createExpert", {
    body: {
      displayName: "采购专家",
      requiredConnectors: ["库存", "高德地图"],
      marketId: "expert-buy",
      nickname: "小采",
    },
  });
  expect(expert).toMatchObject({ expert: true, marketId: "expert-buy", nickname: "小采" });
  await client.call("createTeam", { body: { displayName: "采购团", members: ["opus", expert.id] } });
  await client.call("changeConnector", { params: { id: connector.id }, body: { name: "仓库" } });
  const { agents } = await client.call("agents", {});
  const needsOf = (name: string) => agents.find(({ displayName }) => displayName === name)?.requiredConnectors;
  expect([needsOf("采购专家"), needsOf("采购团"), needsOf("办公智能体")]).toEqual([
    ["仓库", "高德地图"],
    ["仓库", "高德地图"],
    undefined,
  ]);
});
