import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { AuthorizationAnswer } from "../../shared/conversation/index.ts";
import type { Client } from "../testing/client.ts";
import { answered, type Call, temporaryFolder, threadWithModel, until } from "../testing/rig.ts";

const write = (path: string, content: string): Call => ["write_file", { path, content }];
const ASK: Call = [
  "ask_user_question",
  { questions: [{ header: "风格", question: "哪种风格？", options: [{ label: "正式" }] }] },
];

async function first<Request>(list: () => Promise<{ pending: Request[] }>): Promise<Request> {
  return until(async () => (await list()).pending[0] ?? Promise.reject(new Error("Nothing waits")));
}

const nextQuestion = (client: Client) => first(() => client.call("pendingQuestions", {}));

/** Answers a question for permission. Returns the path in it. */
async function decide(client: Client, granted: boolean, scope: AuthorizationAnswer["scope"]) {
  const { requestId, context } = await first(() => client.call("pendingAuthorizations", {}));
  const answer = () => client.call("answerAuthorization", { body: { requestId, granted, scope } });
  await answer();
  await expect(answer()).rejects.toThrow("404");
  return context;
}

test("a file of the person is only replaced as long as their permission is valid", async () => {
  const { client, projectPath, begin, outputs, run, restart } = await threadWithModel();
  const path = join(projectPath, "input", "a.txt");
  writeFileSync(path, "mine");
  for (const [granted, scope, content, after] of [
    [false, "thread", "refused", "mine"],
    [true, "once", "first", "first"],
    [true, "thread", "second", "second"],
  ] as const) {
    await begin([write("input/a.txt", content)]);
    expect(await decide(client, granted, scope)).toBe(path);
    expect((await outputs())[0]).toMatch(granted ? /Wrote/ : /refused this/);
    expect(readFileSync(path, "utf8")).toBe(after);
  }
  await restart();
  expect(await run(["edit_file", { path: "input/a.txt", old_text: "second", new_text: "third" }])).toEqual([
    "Edited input/a.txt.",
  ]);

  for (const isAsked of [true, false]) {
    const other = await client.newThread();
    writeFileSync(join(other.projectPath, "b.txt"), "mine");
    await begin([write("b.txt", "theirs")], {}, other.id);
    if (isAsked) await decide(client, true, "global");
    expect(await outputs(other.id)).toEqual(["Wrote b.txt."]);
  }
});

test("a lasting permission also answers other open requests of the same kind", async () => {
  const { client, model } = await threadWithModel();
  model.fallback = ({ toolOutputs }) =>
    toolOutputs.length > 0
      ? { text: "好了。" }
      : { toolCalls: [{ name: "write_file", input: { path: "a.txt", content: "theirs" } }] };
  const threads = [await client.newThread(), await client.newThread()];
  for (const { id, projectPath } of threads) {
    writeFileSync(join(projectPath, "a.txt"), "mine");
    await client.send(id, "改");
  }
  await until(async () => expect((await client.call("pendingAuthorizations", {})).pending).toHaveLength(2));
  await decide(client, true, "global");
  for (const { id, projectPath } of threads) {
    await answered(client, id);
    expect(readFileSync(join(projectPath, "a.txt"), "utf8")).toBe("theirs");
  }
});

test("within a reply, the same permission is only requested once, and again after the person's next message", async () => {
  const { client, id, begin, outputs } = await threadWithModel();
  const outside = temporaryFolder();
  const paths = ["a", "b", "c"].map((name) => join(outside, name));
  for (const path of paths) writeFileSync(path, "text");
  const [a = "", b = "", c = ""] = paths;
  const read = (path: string, offset = 0): Call => ["read_file", { path, offset }];
  await begin([read(a), read(a, 2), read(b), read(b), read(c), read(b)]);
  expect(await decide(client, true, "once")).toBe(a);
  expect(await decide(client, false, "once")).toBe(b);
  const { invocationId } = await first(() => client.call("pendingAuthorizations", {}));
  const said = { clientMessageId: "1", content: "可以读 b" };
  await client.call("sendFollowUp", { params: { id, invocationId }, body: said });
  expect(await decide(client, false, "once")).toBe(c);
  expect(await decide(client, true, "once")).toBe(b);
  const refused = expect.stringContaining("refused");
  expect(await outputs()).toEqual(["text", "xt", refused, refused, refused, "text"]);
});

test("a permission outside the project covers one kind of access in one folder, also through a link", async () => {
  const { client, projectPath, begin, outputs } = await threadWithModel();
  const outside = temporaryFolder();
  mkdirSync(join(outside, "shared"));
  for (const name of ["shared/a", "shared/b", "secret"]) writeFileSync(join(outside, name), `text of ${name}`);
  symlinkSync(outside, join(projectPath, "link"), "junction");
  const elsewhere = temporaryFolder();
  symlinkSync(outside, join(elsewhere, "link"), "junction");
  const read = (path: string): Call => ["read_file", { path }];

  await begin([
    read("link/shared/a"),
    read(join(outside, "shared", "b")),
    read("link/secret"),
    write("link/shared/new/c", "x"),
    read(join(elsewhere, "link", "secret")),
  ]);
  expect(await decide(client, true, "thread")).toBe(join(outside, "shared", "a"));
  expect(await decide(client, false, "once")).toBe(join(outside, "secret"));
  expect(await decide(client, false, "once")).toBe(join(outside, "shared", "new", "c"));
  // A refusal applies to the whole reply, whichever path is used for the file.
  const refused = expect.stringContaining("refused");
  expect(await outputs()).toEqual(["text of shared/a", "text of shared/b", refused, refused, refused]);
  expect(readdirSync(join(outside, "shared"))).toEqual(["a", "b"]);
});

test("lasting permissions are listed and can be revoked, and in a home folder they only cover a single file", async () => {
  const { client, begin, outputs, run } = await threadWithModel();
  const home = temporaryFolder();
  vi.stubEnv(process.platform === "win32" ? "USERPROFILE" : "HOME", home);
  onTestFinished(() => void vi.unstubAllEnvs());
  mkdirSync(join(home, ".config"));
  for (const name of ["a", "b", ".config/c", ".config/d"]) writeFileSync(join(home, name), `text of ${name}`);

  await begin([
    ["read_file", { path: "~/a" }],
    ["read_file", { path: "~/b" }],
  ]);
  await decide(client, true, "global");
  expect(await decide(client, false, "once")).toBe(join(home, "b"));
  expect(await outputs()).toEqual(["text of a", expect.stringContaining("refused")]);
  expect(await run(["read_file", { path: "~/a" }])).toEqual(["text of a"]);

  const [grant, ...others] = (await client.call("grants", {})).grants;
  expect([grant?.place, grant?.threadId, others]).toEqual([join(home, "a"), undefined, []]);
  await client.call("revokeGrant", { params: { id: grant?.id ?? "" } });
  await begin([["read_file", { path: "~/a" }]]);
  expect(await decide(client, false, "once")).toBe(join(home, "a"));
  expect((await client.call("grants", {})).grants).toEqual([]);

  await begin([
    ["read_file", { path: "~/.config/c" }],
    ["read_file", { path: "~/.config/d" }],
  ]);
  await decide(client, true, "thread");
  expect(await decide(client, false, "once")).toBe(join(home, ".config", "d"));
});

test("a stop withdraws open requests, and notifies the pages", async () => {
  const { client, model, id, params } = await threadWithModel();
  const socket = await client.connect();
  const heard: string[] = [];
  socket.onAny((name) => name.includes(":") && heard.push(name));
  for (const [name, input] of [ASK, write("../../../x.txt", "x")]) {
    const before = heard.length;
    model.script({ toolCalls: [{ name, input }] });
    await client.send(id, "开始");
    await until(() => expect(heard).toHaveLength(before + 1));
    await client.call("stopTurn", { params });
    await until(() => expect(heard).toHaveLength(before + 2));
    expect((await answered(client, id))?.extra?.stream?.userStopped).toBe(true);
  }
  expect(heard).toEqual([
    "ask_user_question:request",
    "ask_user_question:response",
    "authorization:request",
    "authorization:response",
  ]);
  expect(await client.call("pendingAuthorizations", {})).toEqual({ pending: [] });
  expect(await client.call("pendingQuestions", {})).toEqual({ pending: [] });
});

test("a click on a question stops its countdown, also after a reload, and the answer reaches the model", async () => {
  const { client, begin, outputs } = await threadWithModel();
  await begin([ASK]);
  const { requestId, record } = await nextQuestion(client);
  expect(record).toMatchObject({ timerState: "running", revision: 1 });
  for (const _ of [1, 2]) await client.call("touchQuestions", { body: { requestId } });
  expect((await nextQuestion(client)).record).toMatchObject({ timerState: "stopped", revision: 2 });

  const answers = [{ question: "哪种风格？", selected_options: ["正式"], custom_input: "少用术语" }];
  await client.call("answerQuestions", { body: { requestId, answers } });
  expect((await outputs())[0]).toMatch(/正式.*少用术语/);
});

test("a question that isn't answered in time is skipped", async () => {
  const { client, run } = await threadWithModel({ questionCountdownMs: 1 });
  const socket = await client.connect();
  const ended = new Promise((resolve) => socket.on("ask_user_question:response", resolve));
  expect((await run(ASK))[0]).toContain("did not answer in time");
  expect(await ended).toMatchObject({ resolutionReason: "timed_out" });
});

test("a message to an agent that has asked a question is its answer, and messages to other agents are queued", async () => {
  const { client, model, id, begin, outputs } = await threadWithModel();
  const picked = { question: "哪种风格？", selected_options: ["正式"] };
  for (const answers of [[], [picked]]) {
    await begin([ASK]);
    await nextQuestion(client);
    await client.send(id, "写给客户看", { answers });
    expect((await outputs()).at(-1)).toMatch(answers.length > 0 ? /正式.*Their own words follow/s : /^Their own words/);
    expect(model.requests.at(-1)?.userTexts.at(-1)).toBe("写给客户看");
    expect((await client.call("getQueue", { params: { id } })).queue).toEqual([]);
  }
  await begin([ASK]);
  const { requestId } = await nextQuestion(client);
  const { id: targetAgentId } = await client.call("createExpert", { body: { displayName: "校对" } });
  await client.send(id, "你也看看", { targetAgentId, answers: [] });
  await client.send(id, "再做一份");
  expect((await nextQuestion(client)).requestId).toBe(requestId);
});
