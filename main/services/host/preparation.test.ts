import { spawnSync } from "node:child_process";
import { existsSync, utimesSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { resolveApiUrl, resolveFrontendUrl, resolveRuntimeStatePath, resolveServiceHostProfile } from "../index.ts";
import { resolveNativeServiceHostLaunchSpec } from "../native/launch-spec.ts";
import { scratchSite } from "../testing/scratch-site.ts";
import { prepareNativeServiceHostStart, waitForPriorShutdown } from "./prior-host.ts";
import { readRuntimeState } from "./runtime-state.ts";

const STATE = "run/runtime-state.json";
const MARKER = "run/shutdown-in-progress.json";
const deadPid = () => spawnSync(process.execPath, ["--version"]).pid;

describe("the profile", () => {
  const NATIVE = { schemaVersion: 1, testOnly: true, profile: "native" };
  const BOTH = ["--native-service-host", "--powershell-service-host"];

  test.each([
    [{ packaged: true, args: BOTH, variable: "0" }, "native", "packaged-windows"],
    [{ args: BOTH }, "powershell", "cli:powershell"],
    [{ args: ["--native-service-host"], variable: "0" }, "native", "cli:native"],
    [{ variable: "0", marker: NATIVE }, "powershell", "env"],
    [{ variable: "true", marker: NATIVE }, "native", "marker"],
    [{ system: "darwin", marker: { ...NATIVE, testOnly: undefined } }, "powershell", "default"],
    [{ system: "darwin", marker: "{" }, "powershell", "default"],
    [{}, "native", "default"],
  ] as const)("%j gives %s by %s", (given, profile, source) => {
    const usual = { system: "win32", packaged: false, args: [], variable: "", marker: "" } as const;
    const { system, packaged, args, variable, marker } = { ...usual, ...given };
    const site = scratchSite({ system, packaged, env: { QUORVEL_NATIVE_SERVICE_HOST: variable } });
    site.write("resources/native-service-host-default.json", marker);
    expect(resolveServiceHostProfile(site, args)).toEqual({ profile, source });
  });
});

test("an installed native host must be whole, and gets the launch's arguments", () => {
  const env = { QUORVEL_DISTRIBUTION_ID: " Orlet ", QUORVEL_WINDOWS_RANDOM_PORTS: "YES" };
  const site = scratchSite({ system: "win32", packaged: true, env });
  const resolve = (other = {}) =>
    resolveNativeServiceHostLaunchSpec({ ...site, ...other }, { launchId: " ", buildVersion: " 1.2 " });
  const legacy = site.path("QuorvelServiceHost.exe");
  expect(() => resolve({ system: "darwin" })).toThrow("only supported on Windows");
  expect(resolve).toThrow(`Missing native service host payload: ${legacy}, ${legacy}.config`);

  site.write("QuorvelServiceHost.exe", "");
  site.write("QuorvelServiceHost.exe.config", "");
  expect(resolve({ packaged: false }).executable).toBe(legacy);
  expect(
    resolve()
      .args.join(" ")
      .replace(/(launcher-[a-z-]+) \d+/g, "$1 N"),
  ).toBe(
    `--mode serve --enable-native-runtime --packaged-production --project-root ${site.root} --user-data-root ${site.path("data")} ` +
      "--launcher-pid N --launcher-started-at N --stop-on-launcher-exit --build-version 1.2 --distribution-id orlet --random-ports",
  );
  site.write("LumaroServiceHost.exe", "");
  expect(resolve).toThrow("LumaroServiceHost.exe.config");
});

describe("the runtime state", () => {
  test.each([
    [{ frontendPort: 3003, apiPort: 3004 }, "http://127.0.0.1:3003/", "http://127.0.0.1:3004/"],
    [{ FrontendUrl: "https://a:1", ApiUrl: "https://a:2", apiPort: 9 }, "https://a:1", "https://a:2/"],
    [{ FrontendUrl: "", frontendPort: 3003, ApiUrl: 5 }, "", ""],
  ])("%j gives its addresses", (file, frontendUrl, apiUrl) => {
    const site = scratchSite();
    site.write(STATE, file);
    expect(readRuntimeState(site)).toMatchObject({ frontendUrl, apiUrl });
  });

  test("the first file that exists counts, even when it is stale", async () => {
    const site = scratchSite({ system: "darwin", env: { QUORVEL_RUN_DIR: undefined } });
    site.write(".quorvel/run/runtime-state.json", { FrontendUrl: "third" });
    const second = site.write(".quorvel/run/macos/runtime-state.json", { FrontendUrl: "second" });
    expect(resolveRuntimeStatePath(site)).toBe(second);
    const first = site.write("data/run/macos/runtime-state.json", { FrontendUrl: "first" });
    expect(await resolveFrontendUrl(site)).toBe("first");
    utimesSync(first, 1, 1);
    expect(readRuntimeState(site, 2000)).toBeUndefined();
    await expect(resolveApiUrl(site, 0)).rejects.toThrow("runtime-state.json ApiUrl not available within 0ms");
  });
});

describe("what an earlier launch left", () => {
  test("a marker blocks the scripts while its owner lives", async () => {
    const site = scratchSite();
    site.write(MARKER, { pid: process.pid });
    await expect(waitForPriorShutdown(site, { timeoutMs: 20, pollIntervalMs: 1 })).rejects.toThrow(
      /^PRIOR_SHUTDOWN_TIMEOUT: shutdown marker is still active after 20ms/,
    );
  });

  test.each([
    ["when its owner has ended", { pid: deadPid() }, 0, 60_000],
    ["when it names no owner and is older than any stop takes", "", 0, 20],
    ["when it is older than the system's start", { pid: process.pid }, 1, 60_000],
  ])("it goes %s", async (_, content, modifiedAt, timeoutMs) => {
    const site = scratchSite();
    const marker = site.write(MARKER, content);
    if (modifiedAt) utimesSync(marker, modifiedAt, modifiedAt);
    await waitForPriorShutdown(site, { timeoutMs, pollIntervalMs: 1 });
    expect(existsSync(marker)).toBe(false);
  });

  test.each([
    ["a dead host from before the boot", deadPid, "2001-01-01T00:00:00Z", false],
    ["a dead host of this boot", deadPid, new Date().toISOString(), true],
    ["a live stranger with the host's id", () => process.pid, new Date().toISOString(), false],
  ])("the native start ignores %s", async (_, pid, HostStartedAtUtc, isKept) => {
    const site = scratchSite();
    const ProjectRoot = `${site.root.toUpperCase()}\\`;
    site.write(STATE, { hostPid: pid(), PipeName: site.path("pipe"), InstanceId: "i", ProjectRoot, HostStartedAtUtc });
    site.write(MARKER, {});
    await prepareNativeServiceHostStart(site);
    expect([existsSync(site.path(STATE)), existsSync(site.path(MARKER))]).toEqual([isKept, false]);
  });
});
