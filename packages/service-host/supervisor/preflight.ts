/** What must hold before the backend is started. */
import { existsSync } from "node:fs";
import { isPipeGone } from "../contract/control.ts";
import { removePipe } from "../contract/pipe-name.ts";
import { waitForPidExit } from "../contract/processes.ts";
import { readRecordedHost } from "../recorded-host.ts";
import type { Settings } from "../settings.ts";
import { HostFailure } from "./failure.ts";

const HOST_EXIT_TIMEOUT_MS = 15_000;

/** A host whose launcher was killed, or a backend whose host was, may still be on its way out. */
export async function waitForPredecessor(settings: Settings): Promise<void> {
  const host = readRecordedHost(settings);
  if (!host) return;
  const reply = await host.ask("Status", "preflight-status");
  if (isPipeGone(reply)) {
    await host.endOrphan();
  } else if (!(await waitForPidExit(host.pid, HOST_EXIT_TIMEOUT_MS))) {
    throw new HostFailure("NATIVE_SERVICE_HOST_RECOVERY_BLOCKED", `another host is running (pid=${host.pid})`);
  }
  removePipe(host.pipeName);
}

export function requireBuiltFiles({ files: { backend, frontend } }: Settings): void {
  if (!existsSync(backend)) throw new HostFailure("INSTALL_INCOMPLETE", `${backend} is missing`);
  if (!existsSync(frontend)) throw new HostFailure("FRONTEND_ENTRY_MISSING", `${frontend} is missing`);
}
