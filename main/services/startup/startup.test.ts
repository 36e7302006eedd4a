import { existsSync, readdirSync, symlinkSync, utimesSync } from "node:fs";
import { expect, test } from "vitest";
import {
  buildStartupDiagnosticText,
  buildStartupErrorMessage,
  classifyStartupFailure,
  findDataRefusal,
  readRecentStartupLogs,
  readStartupFailureFirstCause,
  StartupStateController,
} from "../index.ts";
import { scratchSite } from "../testing/scratch-site.ts";

test("the start-up state counts its changes, and doesn't change after its end", () => {
  const published: number[] = [];
  const state = new StartupStateController(({ sequence }) => published.push(sequence));
  const { launchId } = state.getSnapshot();
  state.update({ phase: "PROBING_SERVICES", message: "a" });
  state.update({ phase: "RECOVERING_HOST", message: "b" });
  const failed = state.update({ phase: "FAILED", message: "c", errorCode: "", logPath: "log" });
  expect(failed).toMatchObject({ launchId, terminal: true, logPath: "log" });
  expect(failed).not.toHaveProperty("errorCode");
  expect(state.update({ phase: "READY", message: "d" })).toBe(failed);
  expect(published).toEqual([2, 3, 4]);
});

test.each([
  ["REDIS_NOT_READY, then INSTALL_INCOMPLETE", "INSTALL_INCOMPLETE"],
  ["NATIVE_SERVICE_HOST_EXITED_EARLY :: listen EADDRINUSE", "PORT_IN_USE"],
  ["Port 3003 is already in use", "PORT_IN_USE"],
  [
    "NATIVE_SERVICE_HOST_SUSPECTED_EXTERNAL_KILL :: Native service host exited before",
    "NATIVE_SERVICE_HOST_SUSPECTED_EXTERNAL_KILL",
  ],
  ["PropertySetterNotSupportedInConstrainedLanguage", "POWERSHELL_POLICY_BLOCKED"],
  ["Redis did not respond", "REDIS_START_FAILED"],
  ["Redis is up\rthe page did not respond", "STARTUP_UNKNOWN"],
  ["runtime-state.json service URLs not available within 5ms", "STARTUP_TIMEOUT"],
  ["LOCAL_SERVICES_TIMEOUT :: Cannot find module 'a'", "NODE_MODULE_OR_BUILD_MISSING"],
])("%j is classified as %s", (text, code) => {
  expect(classifyStartupFailure(text)).toBe(code);
});

test.runIf(existsSync("/dev/full"))(
  "a full disk is reported as the reason of a failed start, whichever error came first",
  async () => {
    const site = scratchSite();
    const failure = new Error("NATIVE_SERVICE_HOST_EXITED_EARLY");
    const folders = [site.path("browser"), site.path("data")];
    expect(await findDataRefusal(folders, failure)).toBeUndefined();
    expect(readdirSync(site.path("data"))).toEqual([]);
    symlinkSync("/dev/full", site.path(`data/.trial-${process.pid}`));
    const text = buildStartupDiagnosticText(await findDataRefusal(folders, failure), site);
    expect(text).toContain(`${site.path("data")}: ENOSPC`);
    expect(text).toContain(failure.message);
    expect(classifyStartupFailure(text)).toBe("DATA_DISK_FULL");
  },
);

test.each([
  [" PORT_UNAVAILABLE ", "PORT_IN_USE"],
  ["API_NOT_READY", "API_NOT_READY"],
  ["NATIVE_SERVICE_HOST_UNSUPPORTED", "NATIVE_SERVICE_HOST_UNSUPPORTED"],
  ["constructor", undefined],
  [7, undefined],
])("the host's first cause %j gives %s, unless an earlier launch wrote it", (hostCode, code) => {
  const site = scratchSite();
  const path = site.write("data/run/windows/startup-failure.json", { firstFailure: { code: hostCode } });
  expect(readStartupFailureFirstCause(site)?.code).toBe(code);
  utimesSync(path, 1, 1);
  expect(readStartupFailureFirstCause(site)).toBeUndefined();
});

test("the recent logs hold only this launch's whole lines", () => {
  const site = scratchSite();
  const log = site.write("launcher.log", "[main] launcher starting\nEADDRINUSE\n[main] launcher starting\r\n \nnow\n");
  site.write("data/run/windows/api-stderr.log", `${"x".repeat(70_000)}\nwhole`);
  site.write("data/run/windows/api-lifecycle.ndjson", `dropped\n${"n\n".repeat(80)}`);
  utimesSync(site.write("data/run/windows/web-stderr.log", "stale"), 1, 1);
  expect(readRecentStartupLogs(site, log).split(" | ")).toEqual([
    "launcher.log: [main] launcher starting now",
    "api-stderr.log: whole",
    `api-lifecycle.ndjson:${" n".repeat(80)}`,
  ]);
  expect(readRecentStartupLogs(site, site.write("other.log", "no marker"))).not.toContain("no marker");
});

test("the message names the files that are really missing, and the chain of causes", () => {
  const site = scratchSite();
  site.write("build/service-host/main.js", "");
  const error = new Error("outer", { cause: new Error("", { cause: new Error("inner") }) });
  expect(buildStartupErrorMessage(error, "PORT_IN_USE", site).split("\n").slice(3)).toEqual([
    "错误码：PORT_IN_USE",
    "可能原因：本地服务的端口已被其他程序占用。",
    "建议：关闭占用端口的程序后重试。",
    "诊断：缺少 build/backend/main.js；缺少 build/pages/conversation/index.html",
    "",
    "详细信息：",
    "outer :: inner",
  ]);
  expect(buildStartupDiagnosticText(Object.assign(error, { code: "CODE" }), site)).toMatch(/^CODE :: outer :: inner/);
  site.write("build/backend/main.js", "");
  site.write("build/pages/conversation/index.html", "");
  expect(buildStartupErrorMessage("", "NEW", site)).toMatch(
    /建议：导出诊断。\n诊断：关键文件存在，但服务没有完成启动$/,
  );
  expect(buildStartupErrorMessage("", "NEW", site, site.write("state", ""))).toMatch(/服务状态已刷新$/);
});
