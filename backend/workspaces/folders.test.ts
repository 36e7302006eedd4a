import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { DESKTOP_CAPABILITY_HEADER } from "../../shared/conversation/index.ts";
import { startBackend } from "../start.ts";
import { CAPABILITY } from "../testing/client.ts";
import { clientOf, startRig, temporaryFolder } from "../testing/rig.ts";

test("without a desktop, whoever is logged in picks a folder of this computer", async () => {
  const { settings } = await startRig();
  const dataRoot = temporaryFolder();
  const backend = await startBackend({ ...settings, dataRoot, desktopCapability: undefined }, async () => undefined);
  onTestFinished(() => backend.stop());
  const client = clientOf(backend.frontendUrl, dataRoot);
  const folder = temporaryFolder();
  const list = (path?: string) => client.call("listFolders", { query: path === undefined ? {} : { path } });
  await expect(list()).rejects.toThrow("UNAUTHENTICATED");

  const { code, state } = Object.fromEntries(new URL(backend.loginLink()).searchParams);
  client.token = (await client.call("loginCallback", { body: { code, state } })).sessionId ?? "";
  for (const name of ["第10章", "第9章", ".git"]) mkdirSync(join(folder, name));
  writeFileSync(join(folder, "报价.md"), "");
  symlinkSync(join(folder, "第9章"), join(folder, "别处"), "junction");
  expect(await list(folder)).toEqual({
    current: folder,
    homePath: homedir(),
    drives: process.platform === "win32" ? expect.arrayContaining(["C:\\"]) : undefined,
    entries: ["别处", "第9章", "第10章"].map((name) => ({ name, path: join(folder, name) })),
  });
  expect((await list()).current).toBe(homedir());
  await expect(list(join(folder, "没有"))).rejects.toThrow("WORKSPACE_MISSING");
  await expect(list("第9章")).rejects.toThrow("INVALID_REQUEST");
  expect(await client.call("addWorkspace", { body: { path: folder } })).toMatchObject({ path: folder });
});

test("with a desktop, pages can't see folders that the person hasn't picked", async () => {
  const { client } = await startRig();
  await expect(client.call("listFolders", { query: {} })).rejects.toThrow("FORBIDDEN");
  await expect(client.call("showFolder", { body: { path: homedir() } })).rejects.toThrow("FORBIDDEN");
  const asDesktop = { [DESKTOP_CAPABILITY_HEADER]: CAPABILITY };
  expect(await client.call("listFolders", { query: {} }, asDesktop)).toMatchObject({ current: homedir() });
});
