import { once } from "node:events";
import { existsSync, readFileSync, rmSync, statSync } from "node:fs";
import { type AddressInfo, createServer } from "node:net";
import { dirname } from "node:path";
import { requestNativeServiceHostCommand } from "@quorvel/service-host";
import { describe, expect, onTestFinished, test } from "vitest";
import { freePort } from "../../../e2e/driver/free-port.ts";
import { deferred } from "../../../shared/index.ts";
import {
  apiRoute,
  BackendWatchdog,
  classifyStartupFailure,
  examineHostDeath,
  getNativeRuntimeState,
  isApiReady,
  readStartupFailureFirstCause,
  resolveServiceUrls,
  restartManagedServicesAndReload,
  stopManagedServices,
  stopManagedServicesDetached,
  tryControlledBackendRecovery,
} from "../index.ts";
import { requestNativeServiceHostRestart } from "../native/control.ts";
import { installedSite } from "../testing/installed-site.ts";
import { eventually } from "../testing/scratch-site.ts";
import { waitForChildExit } from "./handle.ts";

type Installed = Awaited<ReturnType<typeof installedSite>>;

const PATIENCE = { timeoutMs: 60_000 };
/** On a slow machine, the host can exit before its response is received. */
const STOPPED = { status: expect.stringMatching(/^(already-)?stopped$/) };
const onWindows = process.platform === "win32";
/** Skipped on Windows, where a process can't be suspended. */
const onPosix = test.skipIf(onWindows);

/** Starts a host, and waits until it has reached the phase. */
async function startUntil(site: Installed, profile: "native" | "powershell", phase: "starting" | "ready") {
  site.env.BACKEND_SCRIPT = phase === "starting" ? "hang" : "";
  const handle = await site.start(profile);
  await eventually(() => expect(site.state()).toMatchObject({ State: phase, HostPid: handle.child.pid }));
  site.env.BACKEND_SCRIPT = "";
  return { handle, state: site.state() };
}

describe.each(onWindows ? (["native"] as const) : (["powershell", "native"] as const))("the %s profile", (profile) => {
  test("starts the services with the launch's secrets, ignores Ctrl+C, and leaves nothing after a stop", async () => {
    const site = await installedSite({ CHROME_DESKTOP: "a.desktop", ORIGINAL_XDG: "b", KEPT: "c" });
    const lines: string[] = [];
    const { handle, apiUrl } = await site.startReady(profile, {
      pptxSurfaceBootstrap: { mode: "native-view", nonce: "slides-nonce" },
      onStdoutLine: (line) => lines.push(line),
    });
    const state = site.state();
    expect(apiUrl).toBe(`http://127.0.0.1:${state.ApiPort}/`);
    await eventually(() => expect(lines).toContain("[service-host] ready"));
    if (!onWindows) expect(statSync(dirname(state.PipeName)).mode & 0o77).toBe(0);
    const env = site.readJson("run/backend-env.json");
    expect(env).toMatchObject({ KEPT: "c", QUORVEL_PPTX_SURFACE_NONCE: "slides-nonce" });
    expect([env.CHROME_DESKTOP, env.ORIGINAL_XDG]).toEqual([undefined, undefined]);

    if (!onWindows) handle.child.kill("SIGINT");
    expect(await stopManagedServices({ handle, ...PATIENCE })).toMatchObject(STOPPED);
    await site.expectGone(state);
    await eventually(() => expect(handle.child.exitCode).toBe(0));
  });

  test.each([
    ["launcher", "starting"],
    ["launcher", "ready"],
    ["host", "starting"],
    ["host", "ready"],
    ...(onWindows ? [] : ([["host", "ready", "and the backend frozen"]] as const)),
  ] as const)(
    "with the %s killed while %s %s, nothing is orphaned and the next start is ready",
    async (victim, phase, isFrozen?: string) => {
      const site = await installedSite();
      const { handle, state } = await startUntil(site, profile, phase);
      // A suspended process doesn't notice that its host has ended.
      if (isFrozen) process.kill(state.ApiPid, "SIGSTOP");
      if (victim === "launcher") handle.child.stdin.destroy();
      else handle.child.kill("SIGKILL");
      await site.startReady(profile);
      await site.expectGone(state);
    },
  );

  test.each(onWindows ? (["starting"] as const) : (["starting", "ready"] as const))(
    "a stop while the backend is %s, or frozen then, ends it all the same",
    async (phase) => {
      const site = await installedSite();
      const { handle, state } = await startUntil(site, profile, phase);
      if (phase === "ready") process.kill(state.ApiPid, "SIGSTOP");
      expect(await stopManagedServices({ handle, ...PATIENCE })).toMatchObject(STOPPED);
      await site.expectGone(state);
    },
  );

  test("a quit before the host has written anything leaves no marker", async () => {
    const site = await installedSite();
    site.write("run/.keep", "");
    const handle = await site.start(profile);
    await stopManagedServices({ handle, ...PATIENCE });
    handle.child.stdin.destroy();
    await waitForChildExit(handle.child, PATIENCE.timeoutMs);
    expect(existsSync(site.path("run/shutdown-in-progress.json"))).toBe(false);
  });

  test.each([
    ["PORT_IN_USE", "EADDRINUSE", occupyPort],
    ["LOCAL_SERVICES_EXITED", "the store is damaged", (site: Installed) => (site.env.BACKEND_SCRIPT = "exit")],
    ["INSTALL_INCOMPLETE", "main.js is missing", (site: Installed) => rmSync(site.path("build/backend/main.js"))],
    [
      "FRONTEND_RUNTIME_MISSING",
      "index.html",
      (site: Installed) => rmSync(site.path("build/pages"), { recursive: true }),
    ],
  ])("a failed start ends the wait with %s", async (code, detail, spoil) => {
    const site = await installedSite();
    await spoil(site);
    const handle = await site.start(profile);
    await expect(resolveServiceUrls(handle)).rejects.toThrow(detail);
    expect(readStartupFailureFirstCause(site)?.code).toBe(code);
    await waitForChildExit(handle.child, PATIENCE.timeoutMs);
    expect(examineHostDeath(handle)).toMatchObject({ exitCode: 1, isExternal: false });
  });

  test("a killed backend is restarted by the watchdog, until the budget is spent", async () => {
    const site = await installedSite();
    const first = await site.startReady(profile);
    let serviceChild = first.handle;
    const states = [site.state()];
    const gaveUp = deferred<string>();
    const killBackend = () => process.kill(site.state().ApiPid, "SIGKILL");
    const watchdog: BackendWatchdog = new BackendWatchdog({
      probeUrl: first.apiUrl,
      probeIntervalMs: 50,
      busyFailureThreshold: Number.POSITIVE_INFINITY,
      maxRestartsPerWindow: 2,
      onStateChange: (state, reason) => state === "Disabled" && gaveUp.resolve(reason),
      async onRestart(signal) {
        // On a slow machine the host may not have noticed yet.
        await waitForChildExit(serviceChild.child, PATIENCE.timeoutMs);
        await restartManagedServicesAndReload({
          installation: site,
          serviceChild,
          signal,
          serviceReadyTimeoutMs: PATIENCE.timeoutMs,
          publishChild: (handle) => (serviceChild = site.adopt(handle)),
          reload: async ({ apiUrl }) => watchdog.setProbeUrl(apiUrl),
        });
        states.push(site.state());
        killBackend();
      },
    });
    onTestFinished(() => watchdog.stop());
    watchdog.start();
    killBackend();
    expect(await gaveUp.promise).toBe("restart budget exhausted");
    expect(new Set(states.map((state) => state.ApiPid)).size).toBe(3);
    for (const state of states) await site.expectGone(state);
  });
});

async function occupyPort(site: Installed): Promise<void> {
  const server = createServer().listen(0, "127.0.0.1");
  onTestFinished(() => void server.close());
  await once(server, "listening");
  site.env.QUORVEL_API_PORT = String((server.address() as AddressInfo).port);
}

describe.skipIf(onWindows)("the scripts", () => {
  test("a missing start script is named before anything is spawned", async () => {
    const site = await installedSite();
    rmSync(site.path("scripts/start-macos.sh"));
    const error = await site.start("powershell").catch((failure) => failure);
    expect(classifyStartupFailure(error.message)).toBe("STARTUP_SCRIPT_MISSING");
  });

  test("the next start waits for the end of a detached stop", async () => {
    const site = await installedSite();
    const { handle, state } = await startUntil(site, "powershell", "ready");
    stopManagedServicesDetached({ handle });
    await site.startReady("powershell");
    await site.expectGone(state);
  });

  test.each([
    ["exit 3", 60_000, { code: "LEGACY_STOP_FAILED", detail: "stop script exited with code 3" }],
    ["while [ -e stop-macos.sh ]; do sleep 0.1; done", 1, { code: "LEGACY_STOP_TIMEOUT" }],
  ])(
    "after the stop script `%s` the stop is blocked, and the supervisor is ended",
    async (script, timeoutMs, result) => {
      const site = await installedSite();
      site.write("scripts/stop-macos.sh", script);
      const { handle } = await site.startReady("powershell");
      expect(await stopManagedServices({ handle, timeoutMs })).toMatchObject({ status: "blocked", ...result });
      expect(site.readJson("run/shutdown-in-progress.json")).toMatchObject({ reason: "stop", profile: "powershell" });
      expect(await waitForChildExit(handle.child, PATIENCE.timeoutMs)).toBe(true);
    },
  );
});

describe("the native host", () => {
  test.each([
    ["starting", "external-termination", []],
    ["ready", "external-file-removed", ["build/service-host/main.js"]],
  ] as const)("if it is killed while %s, this is recognised as %s", async (phase, deathKind, removed) => {
    const site = await installedSite();
    const { handle } = await startUntil(site, "native", phase);
    for (const name of removed) rmSync(site.path(name));
    handle.child.kill("SIGKILL");
    await waitForChildExit(handle.child, PATIENCE.timeoutMs);
    await expect(resolveServiceUrls(handle)).rejects.toMatchObject({ code: "NATIVE_SERVICE_HOST_EXITED_EARLY" });
    expect(examineHostDeath(handle)).toMatchObject({ deathKind, isExternal: true });
    expect(await stopManagedServices({ handle })).toMatchObject({ status: "already-stopped" });
    await site.expectGone(site.state());
  });

  test("a live host of an earlier launch is stopped, unless it serves another installation", async () => {
    const site = await installedSite();
    const { state } = await startUntil(site, "native", "ready");
    await expect(site.start("native", { installation: { ...site, root: site.path("other") } })).rejects.toMatchObject({
      code: "NATIVE_SERVICE_HOST_RECOVERY_BLOCKED",
      message: `A live native service host belongs to another project root (pid=${state.HostPid})`,
    });
    await site.startReady("native");
    await site.expectGone(state);
    expect(readFileSync(site.path("data/run/windows/lifecycle.ndjson"), "utf8")).toContain("launcher-recovery");
  });

  onPosix("one that doesn't answer blocks its stop, keeps its marker, and ends the restart for good", async () => {
    const site = await installedSite();
    const { handle, state } = await startUntil(site, "native", "ready");
    handle.child.kill("SIGSTOP");
    onTestFinished(() => void handle.child.kill("SIGCONT"));
    const restart = restartManagedServicesAndReload({
      installation: site,
      serviceChild: handle,
      serviceReadyTimeoutMs: 0,
      publishChild: site.adopt,
      reload: async () => {},
    });
    await expect(restart).rejects.toMatchObject({
      terminal: true,
      message: "Native service stop blocked: named pipe timeout after 1000ms",
    });
    expect(site.readJson("run/shutdown-in-progress.json").pid).toBe(state.HostPid);
    handle.child.kill("SIGCONT");
    handle.child.stdin.destroy();
    await site.expectGone(state);
  });

  onPosix("rebuilds a frozen backend in place, merges repeats, refuses strangers, and gives up at last", async () => {
    const site = await installedSite({ QUORVEL_API_PORT: await freePort() });
    const { handle, apiUrl } = await site.startReady("native");
    const control = { ...getNativeRuntimeState(site, handle)!, ...PATIENCE };
    const outcomes: string[] = [];
    const recover = (desktopRecoveryId: string) =>
      tryControlledBackendRecovery({
        ...control,
        apiReadyUrl: apiRoute(apiUrl, "/health/ready"),
        isHostAlive: () => true,
        launchId: "launch",
        requestTimeoutMs: PATIENCE.timeoutMs,
        pollIntervalMs: 20,
        coordinator: {
          beginBackendRecovery: () => ({ desktopRecoveryId, attempt: 1 }),
          onBackendRecoveryOutcome: (outcome, id) => outcomes.push(`${id} ${outcome}`),
        },
      });
    const restart = (desktopRecoveryId: string) =>
      requestNativeServiceHostRestart({
        ...control,
        context: { launchId: "launch", desktopRecoveryId, trigger: "watchdog", attempt: 1 },
      });

    const stranger = await requestNativeServiceHostCommand({
      ...control,
      instanceId: "x",
      command: "Stop",
      reason: "",
    });
    expect(stranger).toMatchObject({ accepted: false, errorCode: "INSTANCE_MISMATCH" });

    const frozen = site.state().ApiPid;
    process.kill(frozen, "SIGSTOP");
    await recover("a");
    expect((await resolveServiceUrls(handle)).apiUrl).toBe(apiUrl);
    expect(site.state().ApiPid).not.toBe(frozen);
    expect(await restart("a")).toMatchObject({ accepted: true, message: expect.stringMatching(/^deduplicated/) });

    for (const id of ["b", "c"]) {
      expect(await restart(id)).toMatchObject({ accepted: true, state: "restarting" });
      await resolveServiceUrls(handle);
      await eventually(async () => expect(await isApiReady(apiUrl)).toBe(true));
    }
    const state = site.state();
    await recover("d");
    expect(outcomes).toEqual(["a controlled-succeeded", "d budget-exhausted"]);
    await site.expectGone(state);
  });
});
