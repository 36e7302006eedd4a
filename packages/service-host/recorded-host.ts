/**
 * The host in the runtime state. Its pipe tells whether it is still running, since its process id may belong to another
 * process now.
 */
import { join } from "node:path";
import { type ControlRequest, requestNativeServiceHostCommand } from "./contract/control.ts";
import { readJsonRecord } from "./contract/json-file.ts";
import { commandLineOf, endProcess, isPidAlive, waitForPidExit } from "./contract/processes.ts";
import { type Place, RUN_FILES, stateFolder } from "./contract/run-files.ts";

const REQUEST_TIMEOUT_MS = 3000;
/** How long to wait for a backend whose host has died. It ends itself, unless it hangs. */
const ORPHAN_EXIT_TIMEOUT_MS = 3000;

export function runtimeStatePath(place: Place): string {
  return join(stateFolder(place), RUN_FILES.runtimeState);
}

/** The argument that identifies a backend of this host. */
export function ownedBy(pipeName: string): string {
  return `--host=${pipeName}`;
}

export function readRecordedHost(place: Place) {
  const { HostPid, ApiPid, PipeName: pipeName, InstanceId: instanceId } = readJsonRecord(runtimeStatePath(place)) ?? {};
  if (typeof pipeName !== "string" || typeof instanceId !== "string") return undefined;
  const address = { system: place.system, pipeName, instanceId, timeoutMs: REQUEST_TIMEOUT_MS };
  return {
    pid: Number(HostPid),
    pipeName,
    ask: (command: ControlRequest["command"], reason: string) =>
      requestNativeServiceHostCommand({ ...address, command, reason }),
    /** Ends the processes that a host has left running, since they use the ports and the database. */
    async endOrphan(): Promise<void> {
      const pid = Number(ApiPid);
      if (!isPidAlive(pid) || !commandLineOf(place.system, pid).includes(ownedBy(pipeName))) return;
      if (await waitForPidExit(pid, ORPHAN_EXIT_TIMEOUT_MS)) return;
      console.log(`[service-host] ending a backend that outlived its host, pid=${pid}`);
      await endProcess(pid, ORPHAN_EXIT_TIMEOUT_MS);
    },
  };
}
