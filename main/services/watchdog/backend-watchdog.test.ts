import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { deferred } from "../../../shared/index.ts";
import type { ProbeResult } from "../probe.ts";
import { BackendWatchdog, type BackendWatchdogOptions, TerminalRestartError } from "./backend-watchdog.ts";

const INTERVAL = 5000;
const answer = (status: number, body = ""): ProbeResult => ({ ok: status === 200, status, body });
const ALIVE = answer(200, "quorvel");

/** The responses of the two routes. Each letter is one check. */
const SCRIPTS: Record<string, [health: ProbeResult, ready?: ProbeResult]> = {
  ".": [ALIVE, answer(200)],
  N: [ALIVE, answer(503)],
  "?": [ALIVE, answer(500)],
  F: [{ ...answer(0), error: "ECONNREFUSED: refused" }],
  T: [{ ...answer(0), error: "timeout after 5000ms" }],
  S: [answer(200, "a stranger")],
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function watch(options?: Partial<BackendWatchdogOptions>) {
  const seen = { urls: [] as string[], triggers: [] as string[], reasons: [] as string[], letter: "." };
  const watchdog = new BackendWatchdog({
    probeUrl: "http://a/",
    async probe(url) {
      if (url.endsWith("/ready")) return SCRIPTS[seen.letter]![1]!;
      seen.urls.push(url);
      return SCRIPTS[seen.letter]![0];
    },
    onRestart: async (_, trigger) => void seen.triggers.push(trigger),
    onStateChange: (_, reason) => seen.reasons.push(reason),
    ...options,
  });
  watchdog.start();
  async function play(letters: string) {
    for (seen.letter of letters) await vi.advanceTimersByTimeAsync(INTERVAL);
  }
  return { watchdog, seen, play };
}

test.each([
  ["FF.FF", [], "Degraded"],
  ["FTFF", ["probe-failure"], "Probing"],
  ["SSS", ["probe-failure"], "Probing"],
  [`${"T".repeat(23)}.T`, [], "Degraded"],
  [`${"T".repeat(23)}FT`, [], "Degraded"],
  [`${"T".repeat(24)}.`, ["unresponsive"], "Healthy"],
  [`${"N".repeat(11)}?N`, ["not-ready"], "Probing"],
  [`${"N".repeat(11)}TN`, [], "Degraded"],
  [`${"F".repeat(12)}.`, Array(3).fill("probe-failure"), "Disabled"],
  [`${"F".repeat(9)}${".".repeat(51)}FFF`, Array(4).fill("probe-failure"), "Probing"],
])("the probes %s restart for %j and end %s", async (letters, triggers, state) => {
  const { watchdog, seen, play } = watch();
  await play(letters);
  expect([seen.triggers, watchdog.state]).toEqual([triggers, state]);
});

test.each([
  [new Error("no"), "restart failed, resuming probes", 4],
  [new TerminalRestartError("no"), "restart blocked; manual recovery required", 3],
])("a restart that throws %s is followed by %s", async (error, reason, probes) => {
  const { seen, play } = watch({ onRestart: () => Promise.reject(error) });
  await play("FFF.");
  expect(seen.reasons.slice(0, 4)).toEqual(["start()", "failure 1/3", "failure threshold reached", reason]);
  expect(seen.urls).toHaveLength(probes);
});

test("a quit aborts the restart and waits for its end, and probing only resumes if the quit is cancelled", async () => {
  const end = deferred();
  let signal: AbortSignal | undefined;
  const { watchdog, seen, play } = watch({
    onRestart(given) {
      signal = given;
      return end.promise;
    },
  });
  await play("FFF");
  watchdog.setProbeUrl("http://b/");
  watchdog.markUpgrading();
  expect(signal?.reason.message).toBe("Watchdog paused for upgrade");
  await Promise.all([expect(watchdog.waitForIdle()).rejects.toThrow("did not settle before shutdown"), play("....")]);

  end.resolve();
  await watchdog.waitForIdle();
  watchdog.notifyServiceHostExited(0);
  await play("..");
  expect([seen.reasons.at(-1), seen.urls.length]).toEqual(["restart cancelled", 3]);
  watchdog.clearUpgrading();
  expect(seen.urls.slice(3)).toEqual(["http://b/health"]);
});

test("failures before a sleep are forgotten, and waking or a host's exit probes at once", async () => {
  const { watchdog, seen, play } = watch();
  await play("FF");
  watchdog.notifyResume();
  watchdog.notifySuspend();
  await play("FF");
  expect(seen.urls).toHaveLength(2);
  watchdog.notifyResume("id");
  watchdog.notifyServiceHostExited(1);
  await vi.advanceTimersByTimeAsync(1);
  expect([seen.urls.length, seen.triggers]).toEqual([4, []]);
});

test("an answer that comes after a stop counts for nothing", async () => {
  const late = deferred<ProbeResult>();
  const { watchdog, seen, play } = watch({ probe: () => late.promise, failureThreshold: 1 });
  await play(".");
  watchdog.stop();
  late.resolve(answer(500));
  await play("..");
  expect(seen.reasons).toEqual(["start()", "stop()"]);
});
