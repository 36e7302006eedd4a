/** The host that the runtime state names. Its pipe tells whether it lives; a process id may have been given anew. */
import { join } from "node:path";
import { type ControlRequest, requestNativeServiceHostCommand } from "./contract/control.ts";
import { readJsonRecord } from "./contract/json-file.ts";
import { type Place, RUN_FILES, stateFolder } from "./contract/run-files.ts";

const REQUEST_TIMEOUT_MS = 3000;

export function runtimeStatePath(place: Place): string {
  return join(stateFolder(place), RUN_FILES.runtimeState);
}

export function readRecordedHost(place: Place) {
  const { HostPid, ApiPid, PipeName: pipeName, InstanceId: instanceId } = readJsonRecord(runtimeStatePath(place)) ?? {};
  if (typeof pipeName !== "string" || typeof instanceId !== "string") return undefined;
  const address = { system: place.system, pipeName, instanceId, timeoutMs: REQUEST_TIMEOUT_MS };
  return {
    pid: Number(HostPid),
    backendPid: Number(ApiPid),
    pipeName,
    ask: (command: ControlRequest["command"], reason: string) =>
      requestNativeServiceHostCommand({ ...address, command, reason }),
  };
}
