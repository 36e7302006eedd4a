import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { routePath } from "../../shared/conversation/index.ts";
import type { Client } from "../testing/client.ts";
import { answered, startRig, threadWithModel } from "../testing/rig.ts";

const DOCUMENT = `---
name: 周报
description: >
  Writes the weekly report.
  Use it on Fridays.
author: 小王
---
Begin with the numbers.`;

type Files = Readonly<Record<string, string | Uint8Array>>;

function install(client: Client, name: string, files: Files = { "SKILL.md": DOCUMENT }, replace?: "true") {
  const body = Object.fromEntries(
    Object.entries(files).map(([path, content]) => [path, new File([Buffer.from(content)], "file")]),
  );
  return client.call("installSkill", { query: { name, replace }, body });
}

const named = async (client: Client, name: string) =>
  (await client.call("skills", {})).skills.find((skill) => skill.name === name);

test("a folder can be installed as a skill, which is only replaced if that is confirmed, and kept after a restart", async () => {
  const { client, dataRoot, restart } = await startRig();
  const bytes = Uint8Array.of(0, 255, 13, 10, 128);
  const files = { "weekly/SKILL.md": DOCUMENT, "weekly/docs/指南.md": "# 指南", "weekly/logo.bin": bytes };
  expect(await install(client, "周报", { ...files, "weekly/.DS_Store": "" })).toEqual({
    name: "周报",
    displayName: "周报",
    description: "Writes the weekly report. Use it on Fridays.",
    source: "local",
    enabled: true,
  });
  expect(readFileSync(join(dataRoot, "skills", "周报", "logo.bin"))).toEqual(Buffer.from(bytes));
  await client.call("enableSkill", { body: { name: "周报", enabled: false } });

  await expect(install(client, "周报")).rejects.toThrow("SKILL_EXISTS");
  await restart();
  expect(await named(client, "周报")).toMatchObject({ enabled: false });
  const query = { name: "周报" };
  const { files: tree, author } = await client.call("skillDetail", { query });
  expect(author).toBe("小王");
  expect(tree).toMatchObject([
    { type: "folder", name: "docs", children: [{ type: "file", path: "docs/指南.md" }] },
    { path: "logo.bin", size: 5 },
    { path: "SKILL.md" },
  ]);
  expect(await client.call("skillFile", { query: { ...query, path: "docs/指南.md" } })).toMatchObject({
    content: "# 指南",
  });

  expect(await install(client, "周报", { "SKILL.md": "New" }, "true")).toMatchObject({
    enabled: true,
    description: "",
  });
  expect((await client.call("skillDetail", { query })).files).toHaveLength(1);
  await client.call("deleteSkill", { query });
  expect(await named(client, "周报")).toBeUndefined();
  expect(existsSync(join(dataRoot, "skills", "周报"))).toBe(false);
  const titled = { "SKILL.md": "---\nname: weekly-report\ntitle: 周报\n---\nBegin with the numbers." };
  expect(await install(client, "weekly-report", titled)).toMatchObject({ displayName: "周报" });
});

test("files of a skill can't be written or read outside its folder", async () => {
  const { client, dataRoot, restart } = await startRig();
  const refused: [name: string, files: Files][] = [
    ["a", { "SKILL.md": "", "../../escaped.txt": "x" }],
    ["a", { "SKILL.md": "", "docs/../../../escaped.txt": "x" }],
    ["a", { "../SKILL.md": "" }],
    ["a", { "SKILL.md": "", "/tmp/escaped.txt": "x" }],
    ["a", { "SKILL.md": "", "C:\\escaped.txt": "x" }],
    ["a", { "SKILL.md": "", "a.md": "1", "A.md": "2" }],
    ["a", { "SKILL.md": "", docs: "1", "docs/a.md": "2" }],
    ["a", { "x/SKILL.md": "", "y/readme.md": "" }],
    ["a", { "SKILL.md": Uint8Array.of(0, 1, 2) }],
    ["a", Object.fromEntries(Array.from({ length: 501 }, (_, at) => [at ? `${at}.md` : "SKILL.md", "x"]))],
    ["con", { "SKILL.md": "" }],
  ];
  for (const [name, files] of refused)
    await expect(install(client, name, files)).rejects.toThrow("SKILL_FILES_INVALID");
  for (const name of ["..", "a/b", "a]]", ""]) await expect(install(client, name)).rejects.toThrow("INVALID_REQUEST");

  const folder = join(dataRoot, "skills", "linked");
  mkdirSync(folder);
  writeFileSync(join(folder, "SKILL.md"), "By hand");
  symlinkSync(join(dataRoot, "backend"), join(folder, "out"), "junction");
  await restart();
  expect((await client.call("skillDetail", { query: { name: "linked" } })).files).toHaveLength(1);
  for (const path of ["out/certificate-key.pem", "../../backend/certificate-key.pem", "SKILL.md/../SKILL.md"])
    await expect(client.call("skillFile", { query: { name: "linked", path } })).rejects.toThrow("FILE_NOT_FOUND");
  expect((await client.raw("GET", routePath("skills"))).status).toBe(401);
});

test("an interrupted replacement keeps the old skill, and a folder that was created by hand isn't overwritten", async () => {
  const { client, dataRoot, restart } = await startRig();
  await install(client, "new");
  const make = (name: string) => {
    mkdirSync(join(dataRoot, "skills", name));
    writeFileSync(join(dataRoot, "skills", name, "SKILL.md"), "By hand");
  };
  for (const name of [".replaced-old", ".replaced-New", ".draft-1"]) make(name);
  await restart();
  expect(readdirSync(join(dataRoot, "skills")).sort()).toEqual(["new", "old"]);
  expect(await named(client, "old")).toMatchObject({ source: "local" });

  make("later");
  await expect(install(client, "later")).rejects.toThrow("SKILL_EXISTS");
  await install(client, "later", undefined, "true");
  expect(readdirSync(join(dataRoot, "skills")).sort()).toEqual(["later", "new", "old"]);
});

test("built-in skills can be switched off and replaced, and come back", async () => {
  const { client } = await startRig();
  const query = { name: "pptx-craft" };
  await expect(client.call("deleteSkill", { query })).rejects.toThrow("SKILL_BUILT_IN");
  await expect(install(client, "PPTX-craft")).rejects.toThrow("SKILL_EXISTS");
  await install(client, "pptx-craft", undefined, "true");
  expect(await named(client, "pptx-craft")).toMatchObject({ source: "local" });
  await client.call("enableSkill", { body: { ...query, enabled: false } });
  await client.call("deleteSkill", { query });
  expect(await named(client, "pptx-craft")).toMatchObject({ source: "built-in", enabled: true });
});

test("agents are told which skills exist, can read them, and get the text of those that a message mentions", async () => {
  const { client, model, id, run } = await threadWithModel();
  await install(client, "周报", { "SKILL.md": DOCUMENT, "docs/a.md": "Chapter one" });
  await install(client, "old", { "SKILL.md": "Never mind" });
  await client.call("enableSkill", { body: { name: "old", enabled: false } });

  const told = await run(
    ["read_skill", { name: "周报" }],
    ["read_skill", { name: "周报", path: "docs/a.md" }],
    ["read_skill", { name: "周报", path: "../../backend/store.db" }],
    ["read_skill", { name: "old" }],
  );
  expect(told).toEqual([
    "Begin with the numbers.\n\nFiles of this skill:\n- docs/a.md (11 bytes)",
    "Chapter one",
    expect.stringContaining("has no file"),
    expect.stringContaining("There is no skill old"),
  ]);
  const { system } = model.requests[0] ?? {};
  expect(system).toContain("- 周报: Writes the weekly report. Use it on Fridays.");
  expect(system).not.toContain("- old");

  await client.send(id, "[[skill:周报]] 写本周的 [[skill:old]]");
  await answered(client, id);
  const said = model.requests.at(-1)?.userTexts.at(-1);
  expect(said).toMatch(/^\[\[skill:周报]] 写本周的/);
  expect(said).toContain("Begin with the numbers.");
  expect(said).toContain("The skill old is not installed");
  const [, , question] = await client.history(id);
  await client.call("deleteExchange", { params: { id, messageId: question?.id ?? "" } });
  await client.send(id, "还记得吗？");
  await answered(client, id);
  expect(model.requests.at(-1)?.userTexts.join()).not.toContain("Begin with the numbers.");

  const { id: targetAgentId } = await client.call("createExpert", {
    body: { displayName: "周报专家", skills: ["周报", "old"] },
  });
  await client.send(id, "写吧", { targetAgentId });
  await answered(client, id);
  expect(model.requests.at(-1)?.system).toContain("Begin with the numbers.");
  expect(model.requests.at(-1)?.system).not.toContain("Never mind");
});
