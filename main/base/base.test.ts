import { mkdirSync, readdirSync, readFileSync, rmdirSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { scratchFolder } from "../../pptx-runtime/testing/scratch.ts";
import { MIB, snapFontSizeScale } from "../../shared/index.ts";
import {
  appendLog,
  engineSettings,
  logFilePath,
  Preferences,
  recordMainProcessFault,
  resolveLumaroUserDataRoot,
  resolveProjectRoot,
  summarizeFault,
} from "./index.ts";

let folder = "";
const log = (suffix = "") => readFileSync(logFilePath() + suffix, "utf8");

beforeEach(() => {
  folder = scratchFolder();
  vi.stubEnv("QUORVEL_LOG_DIR", folder);
});
afterEach(() => void vi.unstubAllEnvs());

test("the log rotates at 10 MiB and keeps five old files", () => {
  for (const age of [1, 4, 5]) writeFileSync(`${logFilePath()}.${age}`, `old ${age}`);
  appendLog("first");
  truncateSync(logFilePath(), 10 * MIB);
  appendLog("second", "WARN", "main");
  expect(log()).toMatch(/^\d{4}-.{18}Z \| WARN \| main \| second\n$/);
  expect([log(".1").length, log(".2"), log(".5")]).toEqual([10 * MIB, "old 1", "old 4"]);
});

test("a log that can't be written costs one line of standard error", () => {
  const printed = vi.spyOn(console, "error").mockImplementation(() => {});
  mkdirSync(logFilePath());
  appendLog("lost");
  expect(printed).toHaveBeenCalledExactlyOnceWith("[appendLog failed] INFO/logging: lost");
});

test.each([
  ["sent Bearer abc.DEF-1 twice", "sent Bearer [REDACTED] twice"],
  ['access_token="abc" next', 'access_token="[REDACTED] next'],
  ["Cookie: sid=1 next", "Cookie[REDACTED] next"],
  ["bad sk-ant-api03-abcd_EFGH-1234 here", "bad [REDACTED] here"],
  ["a task-description", "a task-description"],
])("%s is recorded as %s", (message, recorded) => {
  const { messageDigest, stackDigest } = summarizeFault(new Error(message));
  expect([messageDigest, stackDigest.split("\n")[0]]).toEqual([recorded, `Error: ${recorded}`]);
});

test("a fatal fault is logged once, and its crash report holds no secret", () => {
  const fault = () => new RangeError("password=hunter2", { cause: "token=xyz" });
  for (const error of [fault(), fault()]) {
    recordMainProcessFault({ source: "uncaughtException", error, disposition: "fatal" });
  }
  const [name, ...others] = readdirSync(join(folder, "crash"));
  expect([name, others]).toEqual([expect.stringMatching(/^\d{4}-\d\d-\d\dT\d{9}Z-RangeError\.json$/), []]);
  expect(log().match(/mainProcessFault/g)).toHaveLength(1);
  expect(log() + readFileSync(join(folder, "crash", name!))).not.toMatch(/hunter2|xyz/);
});

test("preferences remain after a restart, and writing one never loses the others", () => {
  const path = join(folder, "desktop-prefs.json");
  mkdirSync(path);
  expect(new Preferences(folder).read("font-scale")).toBeUndefined();
  expect(() => new Preferences(folder).write("font-scale", 1)).toThrow("EISDIR");
  rmdirSync(path);
  new Preferences(folder).write("font-scale", 1.15);
  new Preferences(folder).write("uiLocale", "en");
  expect(new Preferences(folder).read("font-scale")).toBe(1.15);
});

test("the font scale snaps to its steps", () => {
  expect([1.2, 0.5, 1.04, 0.9625, "1.075", Number.NaN].map(snapFontSizeScale)).toEqual([
    1.15, 0.85, 1.075, 0.925, 1, 1,
  ]);
});

test.each([
  [undefined, undefined, undefined],
  ["9222", "9333", 9222],
  ["", " '9333' ", 9333],
  [" 9222", "9333", undefined],
])("the debugging port is off unless configured: %s, %s", (inEnvironment, inFile, port) => {
  const key = "QUORVEL_DESKTOP_REMOTE_DEBUGGING_PORT";
  if (inFile) writeFileSync(join(folder, ".env"), `# ${key}=1\r\n${key}=\r\n${key} =${inFile}\r\n${key}=2`);
  expect(engineSettings({ root: folder }, { [key]: inEnvironment }).remoteDebuggingPort).toBe(port);
});

test("a carrier edition keeps its data apart, unless a root is named", () => {
  const env = { HOME: folder, QUORVEL_DATA_DIR: join(folder, "data") };
  expect(resolveLumaroUserDataRoot({ HOME: folder }, null)).toBe(join(folder, ".quorvel"));
  expect(resolveLumaroUserDataRoot(env, null)).toBe(join(folder, "data"));
  mkdirSync(join(folder, ".lumaro"));
  writeFileSync(join(folder, ".lumaro/distribution.json"), '\uFEFF{"distributionId":" Orlet "}');
  expect(resolveLumaroUserDataRoot(env, null)).toBe(join(folder, ".lumaro"));
  expect(resolveLumaroUserDataRoot({ ...env, LUMARO_USER_DATA_ROOT: folder }, "vespin")).toBe(folder);
});

test("the root of an installed build is the folder with its release marker", () => {
  const build = join(folder, "resources", "app");
  expect(resolveProjectRoot(build)).toBe(join(folder, "resources"));
  writeFileSync(join(folder, ".quorvel-release.json"), "{}");
  expect(resolveProjectRoot(build)).toBe(folder);
});
