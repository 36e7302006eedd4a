import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { JsonObject } from "../../ai-core/index.ts";
import { deferred } from "../../shared/index.ts";
import { answered, filesHolding, startRig, threadWithModel, until } from "../testing/rig.ts";

const TEAM = { displayName: "调研团", members: ["ombrelvarn", "opus", "codex"] };

test("members work at the same time, tasks wait for those they depend on, and the leader answers with their results", async () => {
  const { client, model, id } = await threadWithModel();
  const { teamId } = await client.call("createTeam", { body: TEAM });
  const tasks = [
    { id: "a", title: "查市场", assignee: "办公智能体", instructions: "查清市场规模", dependsOn: [] },
    { id: "b", title: "查对手", assignee: "通用智能体", instructions: "查清竞争对手", dependsOn: [] },
    { id: "c", title: "核对", assignee: "办公智能体", instructions: "核对两份结果", dependsOn: ["a", "b"] },
  ];
  const { seen } = await client.watch(id);
  const stateOf = (at: number) => seen().at(-1)?.extra?.teamRun?.panorama?.tasks[at]?.status;
  model.fallback = async ({ userTexts, toolOutputs }) => {
    const asked = userTexts.at(-1) ?? "";
    if (asked.includes("核对两份结果"))
      return { text: asked.includes("三百亿") && asked.includes("两家") ? "一致" : "缺少材料" };
    if (asked.includes("查清市场规模")) return { thinking: "翻资料", text: "三百亿" };
    if (asked.includes("查清竞争对手")) {
      // A message that came sooner would be an addition to the first task.
      await until(() => expect(stateOf(0)).toBe("completed"));
      return toolOutputs.length > 0
        ? { text: "两家" }
        : { toolCalls: [{ name: "message_team", input: { to: "办公智能体", content: "对手有两家" } }] };
    }
    return toolOutputs.length > 0
      ? { text: `汇总：${toolOutputs.at(-1)}` }
      : { toolCalls: [{ name: "assign_tasks", input: { tasks } }] };
  };
  await client.send(id, "做一份市场调研", { targetAgentId: teamId });
  const reply = await answered(client, id);

  expect(reply).toMatchObject({ agentId: teamId, content: expect.stringContaining("一致") });
  const { teamRun, teamProfile } = reply?.extra ?? {};
  expect(teamProfile?.members.map(({ memberName, isLeader }) => [memberName, isLeader])).toEqual([
    ["办公助理", true],
    ["办公智能体", false],
    ["通用智能体", false],
  ]);
  expect(teamRun?.status).toBe("completed");
  expect(teamRun?.panorama?.tasks.map(({ taskId, status }) => [taskId, status])).toEqual([
    ["a", "completed"],
    ["b", "completed"],
    ["c", "completed"],
  ]);
  const [, analyst, researcher] = teamRun?.members ?? [];
  expect(analyst?.executionEvents.map(({ kind, taskId, content }) => [kind, taskId, content])).toEqual([
    ["thinking", "a", "翻资料"],
    ["text", "a", "三百亿"],
    ["final", "a", undefined],
    ["text", "c", "一致"],
    ["final", "c", undefined],
  ]);
  expect(researcher?.deliberationMessages).toMatchObject([{ kind: "p2p", to: "办公智能体", content: "对手有两家" }]);
  const history = await client.history(id);
  await until(() => expect(seen()).toEqual(history));
});

test("a member's failure cancels what waits for it, and the leader is told", async () => {
  const { client, model, id } = await threadWithModel();
  const { teamId } = await client.call("createTeam", { body: TEAM });
  const tasks = [
    { id: "a", title: "一", assignee: "办公智能体", instructions: "会失败", dependsOn: [] },
    { id: "b", title: "二", assignee: "通用智能体", instructions: "等待", dependsOn: ["a"] },
  ];
  model.fallback = ({ userTexts, toolOutputs }) => {
    if (userTexts.at(-1)?.includes("会失败")) return { status: 400, error: "No such model" };
    return toolOutputs.length > 0
      ? { text: toolOutputs.at(-1) ?? "" }
      : { toolCalls: [{ name: "assign_tasks", input: { tasks } }] };
  };
  await client.send(id, "开始", { targetAgentId: teamId });
  const reply = await answered(client, id);
  expect(reply?.content).toContain("No such model");
  expect(reply?.extra?.teamRun?.panorama?.tasks).toMatchObject([
    { status: "failed", failed: true },
    { status: "cancelled", failed: false },
  ]);
});

test("stopping the turn closes every member's connection, and the leader still knows what was done", async () => {
  const { client, model, id, params } = await threadWithModel();
  const { teamId } = await client.call("createTeam", { body: TEAM });
  const tasks = ["办公智能体", "通用智能体"].map((assignee, at) => ({
    id: `${at}`,
    title: "慢活",
    assignee,
    instructions: "慢慢来",
  }));
  const done = { id: "done", title: "快活", assignee: "通用智能体", instructions: "马上写" };
  model.fallback = ({ userTexts }) => {
    const asked = userTexts.at(-1) ?? "";
    if (asked.startsWith("继续")) return { text: "好" };
    if (asked.includes("马上写")) return { text: "早已写好" };
    if (asked.includes("慢慢来")) return { text: "写到一半", hold: true };
    return { toolCalls: [{ name: "assign_tasks", input: { tasks: [done, ...tasks] } }] };
  };
  await client.send(id, "开始", { targetAgentId: teamId });
  await until(() => expect(model.requests).toHaveLength(4));
  await client.call("stopTurn", { params });
  await until(() => expect(model.requests.slice(1).every(({ closed }) => closed)).toBe(true));
  const reply = await answered(client, id);
  expect(reply?.extra).toMatchObject({ stream: { userStopped: true }, teamRun: { status: "interrupted" } });
  await client.send(id, "继续");
  await answered(client, id);
  expect(model.requests.at(-1)?.toolOutputs).toEqual([
    expect.stringMatching(/早已写好.*failed.*The person stopped it/s),
  ]);
});

test("what the person adds reaches the members at work, and then the leader", async () => {
  const { client, model, id } = await threadWithModel();
  const { teamId } = await client.call("createTeam", { body: TEAM });
  const tasks = [{ id: "a", title: "算", assignee: "通用智能体", instructions: "算预算" }];
  const added = deferred();
  model.script({ toolCalls: [{ name: "assign_tasks", input: { tasks } }] }, { text: "三十元", hold: added.promise });
  model.fallback = { text: "三十万元" };
  const { seen } = await client.watch(id);
  await client.send(id, "开始", { targetAgentId: teamId });
  await until(() => expect(model.requests).toHaveLength(2));
  const invocationId = seen()[1]?.extra?.stream?.invocationId ?? "";
  await client.call("sendFollowUp", {
    params: { id, invocationId },
    body: { clientMessageId: "a", content: "单位用万元" },
  });
  added.resolve();
  await answered(client, id);
  const [, , member, leader] = model.requests.map(({ userTexts }) => userTexts.join());
  expect(member).toMatch(/算预算.*单位用万元/s);
  expect(leader).toMatch(/^开始.*单位用万元/s);
});

test("after a restart the leader knows what members had finished", async () => {
  const { client, model, id, restart } = await threadWithModel();
  const { teamId } = await client.call("createTeam", { body: TEAM });
  const tasks = [
    { id: "a", title: "快活", assignee: "通用智能体", instructions: "马上写" },
    { id: "b", title: "慢活", assignee: "办公智能体", instructions: "慢慢来" },
  ];
  model.script({ toolCalls: [{ name: "assign_tasks", input: { tasks } }] });
  model.fallback = ({ userTexts }) =>
    userTexts.at(-1)?.includes("马上写") ? { text: "早已写好" } : { text: "写到一半", hold: true };
  await client.send(id, "开始", { targetAgentId: teamId });
  await until(async () => {
    const { teamRun } = (await client.history(id)).at(-1)?.extra ?? {};
    expect(teamRun?.panorama?.tasks.map(({ status }) => status)).toEqual(["completed", "in_progress"]);
  });
  await restart();
  model.fallback = { text: "好" };
  await client.send(id, "继续");
  await answered(client, id);
  const told = JSON.stringify(model.requests.at(-1)?.body);
  expect(told).toContain("早已写好");
  expect(told).not.toContain("写到一半");
});

test("a team can be mentioned and deleted like an agent, and needs a unique name", async () => {
  const { client } = await startRig();
  const team = await client.call("createTeam", { body: TEAM });
  await expect(client.call("createTeam", { body: TEAM })).rejects.toThrow("AGENT_NAME_TAKEN");
  await expect(
    client.call("createTeam", { body: { displayName: "套娃", members: ["opus", team.teamId] } }),
  ).rejects.toThrow("AGENT_NOT_FOUND");
  const { agents } = await client.call("agents", {});
  expect(agents.at(-1)).toMatchObject({ id: team.teamId, breedId: "agentteam", mentionPatterns: ["@调研团"] });
  await client.call("deleteAgent", { params: { id: team.teamId } });
  const { teams } = await client.call("teams", {});
  expect(teams.every(({ creationSource }) => creationSource === "preset")).toBe(true);
  await expect(client.call("deleteAgent", { params: { id: "team-deck" } })).rejects.toThrow("AGENT_BUILT_IN");
});

test("a deleted expert is removed from its teams: the next member leads, and a team without members is deleted", async () => {
  const { client, model, id } = await threadWithModel();
  const [lead, second] = await Promise.all(
    ["组长", "副手"].map((displayName) => client.call("createExpert", { body: { displayName } })),
  );
  const members = [lead!.id, second!.id];
  const { teamId } = await client.call("createTeam", { body: { displayName: "筹备组", members } });
  const params = { id: teamId };
  await expect(client.call("changeAgent", { params, body: { roleDescription: "改" } })).rejects.toThrow(
    "AGENT_NOT_FOUND",
  );
  await client.call("deleteAgent", { params: { id: lead!.id } });
  const left = [second!.id];
  expect((await client.call("teams", {})).teams.at(-1)?.members.map(({ expertId }) => expertId)).toEqual(left);
  model.script({ text: "好" });
  await client.send(id, "开始", { targetAgentId: teamId });
  await answered(client, id);
  expect(model.requests[0]?.system).toContain("You are 副手");
  await client.call("deleteAgent", { params: { id: second!.id } });
  const { agents, formerAgents } = await client.call("agents", {});
  expect(agents.some((agent) => agent.id === teamId)).toBe(false);
  expect(formerAgents.find((agent) => agent.id === teamId)).toMatchObject({ displayName: "筹备组", memberIds: left });
  await client.send(id, "继续");
});

test("a busy provider is asked again, unless it says that this would take too long", async () => {
  const { client, model, id } = await threadWithModel();
  const { teamId } = await client.call("createTeam", { body: TEAM });
  const tasks = ["办公智能体", "通用智能体"].map((assignee) => ({
    id: assignee,
    title: "查",
    assignee,
    instructions: "查清",
  }));
  const busy = { status: 429, error: "Slow down" };
  model.script({ toolCalls: [{ name: "assign_tasks", input: { tasks } }] }, busy, busy);
  model.fallback = ({ toolOutputs }) => ({ text: toolOutputs.at(-1) ?? "查到了" });
  await client.send(id, "开始", { targetAgentId: teamId });
  expect((await answered(client, id))?.content.match(/查到了/g)).toHaveLength(2);

  model.script({ ...busy, headers: { "retry-after": "3600" } });
  await client.send(id, "再来");
  expect((await answered(client, id))?.extra?.errorFallback?.error_code).toBe("MODEL_RATE_LIMITED");
});

test("a member can't replace a file without reading it, a late message doesn't discard its result, and secrets aren't stored", async () => {
  const { client, model, id, dataRoot, projectPath } = await threadWithModel();
  const { teamId } = await client.call("createTeam", { body: TEAM });
  const password = "tr0ub4dor&3";
  const file = { path: "output/a.md", content: "甲的" };
  const tasks = [
    { id: "1", title: `用${password}登录`, assignee: "办公智能体", instructions: "写稿", dependsOn: [] },
    { id: "2", title: "改", assignee: "通用智能体", instructions: "重写", dependsOn: ["1"] },
    { id: "3", title: "听", assignee: "办公智能体", instructions: "听着", dependsOn: ["1"] },
  ];
  const told = deferred();
  model.fallback = ({ userTexts, toolOutputs }) => {
    const asked = userTexts.at(-1) ?? "";
    const call = (name: string, input: JsonObject) => ({ toolCalls: [{ name, input }] });
    if (asked.includes("says to you")) return { text: "收到" };
    if (asked.includes("听着")) return { text: "完整的结果", hold: told.promise };
    if (asked.includes("写稿")) return toolOutputs.length > 0 ? { text: "写好了" } : call("write_file", file);
    if (!asked.includes("重写"))
      return toolOutputs.length > 0 ? { text: `${toolOutputs.at(-1)}` } : call("assign_tasks", { tasks });
    if (toolOutputs.length === 0) return call("write_file", { ...file, content: "乙的" });
    if (toolOutputs.length === 1) return call("message_team", { to: "办公智能体", content: "口径变了" });
    told.resolve();
    return { text: toolOutputs[0] };
  };
  await client.send(id, "开始", { targetAgentId: teamId, secrets: { "••••1f": password } });
  const reply = await answered(client, id);
  expect(reply?.content).toMatch(/A teammate has written this file.*完整的结果\s+收到/s);
  expect(readFileSync(join(projectPath, file.path), "utf8")).toBe("甲的");
  expect(reply?.extra?.teamRun?.panorama?.tasks[0]?.title).toBe("用••••1f登录");
  expect(filesHolding(dataRoot, password)).toEqual([]);
});

test("a failed write doesn't lock the file for other members", async () => {
  const { client, model, id } = await threadWithModel();
  const { teamId } = await client.call("createTeam", { body: TEAM });
  const task = { title: "写", instructions: "写稿" };
  const tasks = [
    { ...task, id: "1", assignee: "办公智能体", dependsOn: [] },
    { ...task, id: "2", assignee: "通用智能体", dependsOn: ["1"] },
  ];
  model.fallback = ({ userTexts, toolOutputs }) => {
    const call = (name: string, input: JsonObject) => ({ toolCalls: [{ name, input }] });
    if (toolOutputs.length > 0) return { text: toolOutputs.at(-1) };
    const isMember = userTexts.at(-1)?.includes("写稿");
    return isMember ? call("write_file", { path: "output/a.docx", content: "稿" }) : call("assign_tasks", { tasks });
  };
  await client.send(id, "开始", { targetAgentId: teamId });
  expect((await answered(client, id))?.content.match(/cannot be written as text/g)).toHaveLength(2);
});
