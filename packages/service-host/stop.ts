/** Stops a running host, for the stop scripts. */
import { isPipeGone } from "./contract/control.ts";
import { removeFile } from "./contract/json-file.ts";
import { removePipe } from "./contract/pipe-name.ts";
import { waitForPidExit } from "./contract/processes.ts";
import { writeShutdownMarker } from "./contract/shutdown-marker.ts";
import { readRecordedHost, runtimeStatePath } from "./recorded-host.ts";
import type { Settings } from "./settings.ts";

const EXIT_TIMEOUT_MS = 15_000;

export async function stopRunningHost(settings: Settings): Promise<void> {
  const marker = writeShutdownMarker(settings, "stop", settings.ownerPid, "powershell");
  try {
    const host = readRecordedHost(settings);
    if (!host) return;
    const reply = await host.ask("Stop", "stop-script");
    // A host that was about to exit may close the connection without an answer, and then needs some more time.
    const isRefused = !reply.accepted && reply.response !== undefined;
    const isGone = isPipeGone(reply) || (await waitForPidExit(host.pid, isRefused ? 1000 : EXIT_TIMEOUT_MS));
    if (!isGone) throw new Error(`host pid=${host.pid} did not stop: ${reply.error ?? "still running"}`);
    await host.endOrphan();
    removePipe(host.pipeName);
    removeFile(runtimeStatePath(settings));
  } finally {
    removeFile(marker);
  }
}
