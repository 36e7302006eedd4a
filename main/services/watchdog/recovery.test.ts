import { expect, test, vi } from "vitest";
import { type ControlledRecoveryDeps, tryControlledBackendRecovery } from "./backend-recovery.ts";
import { createLowDiskWatch } from "./low-disk.ts";

const refuse = (errorCode: string) => async () => ({ accepted: false, errorCode, error: "refused" });
const answer = (status: number) => async () => ({ ok: status === 200, status, body: "" });

async function recover(deps: Partial<ControlledRecoveryDeps>, signal?: AbortSignal) {
  const reported: string[] = [];
  const result = await tryControlledBackendRecovery(
    {
      system: "win32",
      pipeName: "pipe",
      instanceId: "host",
      apiReadyUrl: "http://a/health/ready",
      isHostAlive: () => true,
      launchId: "launch",
      coordinator: {
        beginBackendRecovery: () => ({ desktopRecoveryId: "cycle", attempt: 1 }),
        onBackendRecoveryOutcome: (outcome) => reported.push(outcome),
      },
      requestRestart: async () => ({ accepted: true }),
      probeReady: answer(200),
      ...deps,
    },
    signal,
  );
  return { ...result, reported };
}

test.each<[Partial<ControlledRecoveryDeps>, string, string?]>([
  [{ requestRestart: refuse("RECOVERY_IN_PROGRESS") }, "controlled-succeeded"],
  [{ requestRestart: refuse("RESTART_NOT_READY") }, "full-stack", "refused"],
  [{ requestRestart: () => Promise.reject(new Error("broken")) }, "full-stack", "restart request threw: broken"],
  [{ isHostAlive: () => false, probeReady: answer(503) }, "full-stack", "the service host has ended"],
  [{ probeReady: answer(503), readyTimeoutMs: 5, pollIntervalMs: 1 }, "full-stack", "ready probe not green within 5ms"],
])("controlled recovery %#: one outcome is reported", async (deps, outcome, reason) => {
  expect(await recover(deps)).toEqual({ outcome, reason, desktopRecoveryId: "cycle", reported: [outcome] });
});

test("an abort ends the pause between probes, and is reported nowhere", async () => {
  const quit = new AbortController();
  const probeReady = () => {
    setImmediate(() => quit.abort());
    return answer(503)();
  };
  expect(await recover({ probeReady, pollIntervalMs: 1e9 }, quit.signal)).toEqual({ outcome: "aborted", reported: [] });
});

test.each([
  [9, 100, 2, 1],
  [10, 100, 0, 0],
  [0, 0, 0, 0],
])("with %i of %i blocks free, two restarts notify %i times, and the page %i", async (bavail, blocks, ...counts) => {
  const [showNotification, sendToRenderer] = [vi.fn(), vi.fn()];
  const watch = createLowDiskWatch({
    folders: ["unreadable", "home"],
    readVolume: async (path) =>
      path === "home" ? { bavail, blocks, bsize: 512 } : Promise.reject(new Error("denied")),
    showNotification,
    sendToRenderer,
  });
  watch.beginDiskLowWatch();
  watch.beginDiskLowWatch();
  await watch.flushDiskLowNoticeToRenderer();
  await watch.flushDiskLowNoticeToRenderer();
  expect([showNotification.mock.calls.length, sendToRenderer.mock.calls.length]).toEqual(counts);
});
