import { chmodSync, mkdirSync, statSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { TINY_PNG } from "../../pptx-runtime/testing/index.ts";
import { routePath } from "../../shared/conversation/index.ts";
import { threadWithModel } from "../testing/rig.ts";
import { refuseImpossibleName, safeFileName } from "./file-name.ts";
import { isOpenable } from "./openable.ts";

test("a page can read files of its project, but no others by any path or link", async () => {
  const { client, dataRoot, projectPath } = await threadWithModel();
  const other = await client.newThread();
  writeFileSync(join(projectPath, "output", "a.md"), "报告");
  writeFileSync(join(other.projectPath, "b.md"), "别人的");
  mkdirSync(join(dataRoot, "projects", "stray"));
  writeFileSync(join(dataRoot, "projects", "stray", "c.md"), "无主");
  symlinkSync(dataRoot, join(projectPath, "out"), "junction");

  for (const body of [
    { path: "output/a.md", projectPath },
    { path: "../output/a.md", projectPath: join(projectPath, "input") },
    { path: join(projectPath, "output", "a.md") },
  ]) {
    expect(await client.call("readText", { body })).toEqual({ content: "报告" });
  }
  for (const body of [
    { path: "../../backend/certificate-key.pem", projectPath },
    { path: "out/backend/certificate-key.pem", projectPath },
    { path: "out/absent", projectPath },
    { path: "backend/certificate-key.pem", projectPath: dataRoot },
    { path: join(other.projectPath, "b.md"), projectPath },
    { path: join(dataRoot, "projects", "stray", "c.md") },
    { path: "output/a.md" },
  ]) {
    for (const route of ["readText", "readBytes", "fileMeta", "openLocal"] as const) {
      await expect(client.call(route, { body }), `${route} ${body.path}`).rejects.toThrow("OUTSIDE_PROJECT");
    }
    await expect(client.call("streamFile", { query: body })).rejects.toThrow("OUTSIDE_PROJECT");
  }

  const paths = ["out/page/index.html", "./output/a.md", "output"];
  expect((await client.call("readBytesBatch", { body: { paths, projectPath } })).results).toEqual([
    { ok: false, path: paths[0] },
    { ok: true, path: paths[1], contentBase64: Buffer.from("报告").toString("base64") },
    { ok: false, path: paths[2] },
  ]);
  const list = async (maxDepth: number) =>
    (await client.call("listFiles", { query: { path: projectPath, maxDepth } })).entries.map(({ name }) => name);
  expect([await list(1), await list(8)]).toEqual([
    ["input", "output"],
    ["input", "output", "a.md"],
  ]);
});

test("uploads and project files are served in ranges, sandboxed, and only to the session", async () => {
  const { client, projectPath } = await threadWithModel();
  const session = { Cookie: `qv_sid=${client.token}` };
  const { url } = await client.upload("页 100%#.html", "0123456789");
  writeFileSync(join(projectPath, "a.html"), "0123456789");

  for (const address of [url, routePath("streamFile", { query: { path: "a.html", projectPath } })]) {
    expect((await client.raw("GET", address)).status).toBe(401);
    expect((await client.raw("GET", address, session)).headers).toMatchObject({
      "content-type": "text/html",
      "content-security-policy": expect.stringMatching(/^sandbox;/),
      "x-content-type-options": "nosniff",
    });
    for (const [Range, status, text, range] of [
      ["bytes=2-4", 206, "234", "bytes 2-4/10"],
      ["bytes=7-", 206, "789", "bytes 7-9/10"],
      ["bytes=-2", 206, "89", "bytes 8-9/10"],
      ["bytes=8-99", 206, "89", "bytes 8-9/10"],
      ["bytes=10-", 416, "", "bytes */10"],
      ["bytes=0-1,4-5", 200, "0123456789", undefined],
    ] as const) {
      const answer = await client.raw("GET", address, { ...session, Range });
      expect([answer.status, answer.text, answer.headers["content-range"]], Range).toEqual([status, text, range]);
    }
  }
  const climbing = url.replace(/[^/]+$/, encodeURIComponent("../../backend/certificate-key.pem"));
  expect((await client.raw("GET", climbing, session)).status).toBe(404);

  const picture = (content: string) =>
    client.call("uploadDataUrl", { body: { dataUrl: `data:image/png;base64,${content}` } });
  expect(await picture(Buffer.from(TINY_PNG).toString("base64"))).toMatchObject({
    type: "image",
    mimeType: "image/png",
  });
  await expect(picture(btoa("<script>"))).rejects.toThrow("INVALID_REQUEST");
});

test("an upload is read-only, but the thread's copy can be changed", async () => {
  const { client, dataRoot, id } = await threadWithModel();
  const { url } = await client.upload("a.xlsx", "x");
  const body = { threadId: id, attachmentUrl: url, idempotencyKey: crypto.randomUUID() };
  const { copyPath } = await client.call("copyAttachment", { body });
  const isWritable = (path: string) => (statSync(path).mode & 0o200) !== 0;
  expect([join(dataRoot, url), copyPath].map(isWritable)).toEqual([false, true]);
});

test("programs are not opened, under whatever name", async () => {
  const { client, projectPath } = await threadWithModel();
  const programs = ["a.exe", "a.BAT", "a.js", "a.lnk", "a.command", "a.desktop", "a.txt.ps1", "run"];
  for (const name of programs) writeFileSync(join(projectPath, name), "");
  chmodSync(join(projectPath, "run"), 0o755);
  mkdirSync(join(projectPath, "A.app"));
  symlinkSync(join(projectPath, "A.app"), join(projectPath, "folder"), "junction");
  for (const path of [...programs, "A.app", "folder"]) {
    await expect(client.call("openLocal", { body: { path, projectPath } }), path).rejects.toThrow("NOT_OPENABLE");
  }
});

test.each([
  ["v1.2", true],
  ["1.概述", true],
  ["Tool.PrefPane", false],
  ["a.{21EC2020-3AEA-1069-A2DD-08002B30309D}", false],
])("a folder named %j may be opened: %j", (path, expected) => {
  expect(isOpenable({ path, status: statSync(tmpdir()) })).toBe(expected);
});

test.each([
  ["..\\..\\a.txt", "a.txt"],
  ["..", "未命名文件"],
  ["a.txt:b.exe. ", "a.txt_b.exe"],
  ["NUL.txt", "_NUL.txt"],
  ["a\u202Etxt.exe", "a_txt.exe"],
  [`${"长".repeat(200)}.pptx`, `${"长".repeat(60)}.pptx`],
  [`${"a".repeat(179)} b`, "a".repeat(179)],
])("the name %j is stored as %j, which stays as it is", (given, stored) => {
  expect([safeFileName(given), safeFileName(stored)]).toEqual([stored, stored]);
});

test("a new file can't have a name with which Windows would write to another file or to a device", () => {
  const make = (path: string, system: NodeJS.Platform) => () => refuseImpossibleName(path, system);
  expect(make("C:\\a\\Q3: Plan.xlsx", "win32")).toThrow('Name it "Q3_ Plan.xlsx"');
  expect(make("C:\\a\\nul.md", "win32")).toThrow('Name it "_nul.md"');
  expect(make(join(import.meta.dirname, "第1章.", "a", "b.md"), "win32")).toThrow('Name it "第1章"');
  expect(make("C:\\a\\Q3：计划.xlsx", "win32")).not.toThrow();
  expect(make("/a/Q3: Plan.xlsx", "darwin")).not.toThrow();
});
