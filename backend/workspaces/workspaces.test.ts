import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { DESKTOP_CAPABILITY_HEADER } from "../../shared/conversation/index.ts";
import { CAPABILITY } from "../testing/client.ts";
import { temporaryFolder, threadWithModel, until } from "../testing/rig.ts";

async function inOwnFolder() {
  const rig = await threadWithModel();
  const { client } = rig;
  const folder = join(temporaryFolder(), "报价");
  mkdirSync(folder);
  writeFileSync(join(folder, "客户.md"), "华东：12 家");
  const add = (path: string) =>
    client.call("addWorkspace", { body: { path } }, { [DESKTOP_CAPABILITY_HEADER]: CAPABILITY });
  const { id: workspaceId } = await add(folder);
  const thread = await client.call("createThread", { body: { workspaceId } });
  return { ...rig, folder, add, workspaceId, thread };
}

test("a conversation works in the person's own folder, and asks before it changes what is theirs", async () => {
  const { client, model, folder, thread, begin, outputs, restart } = await inOwnFolder();
  expect(thread).toMatchObject({ projectPath: folder, isOwnFolder: true });
  await begin(
    [
      ["list_files", {}],
      ["read_file", { path: "客户.md" }],
      ["write_file", { path: "output/汇总.md", content: "共 12 家" }],
      ["write_file", { path: "output/汇总.md", content: "共 13 家" }],
      ["write_file", { path: "客户.md", content: "华东：13 家" }],
    ],
    {},
    thread.id,
  );
  const [request] = await until(async () => {
    const { pending } = await client.call("pendingAuthorizations", {});
    expect(pending).toHaveLength(1);
    return pending;
  });
  expect(request).toMatchObject({ context: join(folder, "客户.md"), threadId: thread.id });
  await client.call("answerAuthorization", {
    body: { requestId: request?.requestId ?? "", granted: true, scope: "global" },
  });
  expect((await outputs(thread.id)).slice(0, 2)).toEqual(["客户.md (15 bytes)", "华东：12 家"]);
  expect(readFileSync(join(folder, "output", "汇总.md"), "utf8")).toBe("共 13 家");
  expect(readFileSync(join(folder, "客户.md"), "utf8")).toBe("华东：13 家");
  expect(model.requests.at(-1)?.system).toContain(folder);
  // The permission to change the files of a folder doesn't apply to others.
  expect((await client.call("grants", {})).grants).toMatchObject([{ place: folder }]);
  await restart();
  expect((await client.call("getThread", { params: { id: thread.id } })).projectPath).toBe(folder);
});

test("other threads can't reach this folder", async () => {
  const { client, folder, thread, id, projectPath, begin, outputs } = await inOwnFolder();
  const path = join(folder, "客户.md");
  const read = (query: { path: string; projectPath?: string }) => client.call("readText", { body: query });
  expect((await read({ path, projectPath: folder })).content).toContain("华东");
  expect((await client.call("listFiles", { query: { path: folder } })).entries).toMatchObject([{ name: "客户.md" }]);
  for (const query of [{ path }, { path, projectPath }, { path, projectPath: dirname(folder) }])
    await expect(read(query)).rejects.toThrow("OUTSIDE_PROJECT");
  symlinkSync(dirname(folder), join(folder, "up"), "junction");
  writeFileSync(join(dirname(folder), "别的.md"), "");
  await expect(read({ path: "up/别的.md", projectPath: folder })).rejects.toThrow("OUTSIDE_PROJECT");

  await begin([["send_file_to_user", { paths: [path] }]]);
  expect((await outputs(id))[0]).toContain("outside the project folder");
  await client.call("deleteThread", { params: { id: thread.id } });
  await client.call("purgeThread", { params: { id: thread.id } });
  await expect(read({ path, projectPath: folder })).rejects.toThrow("OUTSIDE_PROJECT");
  expect(existsSync(path)).toBe(true);
});

test("only the desktop can set a folder, and no folder that contains many of the person's files", async () => {
  const { client, dataRoot, folder, add, workspaceId } = await inOwnFolder();
  await expect(client.call("addWorkspace", { body: { path: folder } })).rejects.toThrow("403");
  for (const wide of [homedir(), "/", dataRoot, join(dataRoot, "projects"), dirname(dataRoot)])
    await expect(add(wide)).rejects.toThrow("WORKSPACE_TOO_WIDE");
  await expect(add(join(folder, "客户.md"))).rejects.toThrow("WORKSPACE_MISSING");
  expect((await add(folder)).id).toBe(workspaceId);
  expect((await client.call("workspaces", {})).workspaces).toEqual([{ id: workspaceId, name: "报价", path: folder }]);
  rmSync(folder, { recursive: true });
  await expect(client.call("createThread", { body: { workspaceId } })).rejects.toThrow("WORKSPACE_MISSING");
});
