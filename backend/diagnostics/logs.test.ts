import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { MIB } from "../../shared/index.ts";
import { readSettings } from "../base/settings.ts";
import { temporaryFolder } from "../testing/rig.ts";
import { recentLogs } from "./logs.ts";

afterEach(() => void vi.unstubAllEnvs());

test("the diagnostic file contains the logs without keys, and no other files", async () => {
  vi.stubEnv("QUORVEL_LOG_DIR", "");
  const dataRoot = temporaryFolder();
  const files = {
    "desktop-launcher.log": "asked with Authorization: Bearer sk-abcdef0123456789abcdef\nready",
    "desktop-launcher.log.1": `Authorization: Bearer sk-abcdef0123456789abcdef${"\nbefore".padEnd(MIB - 12)}`,
    "notes.txt": "private",
  };
  mkdirSync(join(dataRoot, "logs"));
  for (const [name, text] of Object.entries(files)) writeFileSync(join(dataRoot, "logs", name), text);
  const settings = { ...readSettings({ LUMARO_USER_DATA_ROOT: dataRoot }, dataRoot), projectRoot: dataRoot };
  const logs = await recentLogs(settings);
  expect(logs.map(({ name }) => name).sort()).toEqual(["desktop-launcher.log", "desktop-launcher.log.1"]);
  expect(logs.find(({ name }) => name === "desktop-launcher.log")?.text).toMatch(/ready$/);
  for (const { text } of logs) expect(text).not.toContain("789abcdef");
});
