import type { SlidesHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";
import { runAutoSavePass } from "./autosave.ts";
import { runRecoveryCheckpoints } from "./checkpoints.ts";

const LOOPS = [
  { name: "autosave", everyMs: 5000, pass: runAutoSavePass },
  { name: "recovery checkpoint", everyMs: 1000, pass: runRecoveryCheckpoints },
];

/**
 * Starts the loops for autosave and checkpoints, and returns a function that stops them. A run is skipped while the
 * previous one of its loop hasn't finished.
 */
export function startSavingLoops(host: SlidesHost): () => void {
  const timers = LOOPS.map(({ name, everyMs, pass }) => {
    let isRunning = false;
    const tick = async () => {
      if (isRunning || host.phase !== "active") return;
      isRunning = true;
      await pass(host, Date.now()).catch((error) => logHost(`${name} loop failed: ${error}`, "WARN"));
      isRunning = false;
    };
    return setInterval(tick, everyMs).unref();
  });
  return () => {
    for (const timer of timers) clearInterval(timer);
  };
}
