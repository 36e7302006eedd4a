/** Sends the three commands to the native host's control pipe. None of the functions ever fails. */
import { setTimeout as sleep } from "node:timers/promises";
import {
  type ControlAddress,
  type ControlRequest,
  encodeRecoveryContext,
  type NativeHostCommandResult,
  type RecoveryContext,
  requestNativeServiceHostCommand,
} from "@quorvel/service-host";

const RETRY_PAUSES_MS = [250, 500, 1000];

type Exchange = ControlAddress & { readonly timeoutMs: number };

/** Requests a restart, only once: a host that has accepted it continues in the background. */
export function requestNativeServiceHostRestart(options: Exchange & { readonly context: RecoveryContext }) {
  const reason = encodeRecoveryContext(options.context);
  return requestNativeServiceHostCommand({ ...options, command: "Restart", reason });
}

export function requestNativeServiceHostStatusWithRetry(options: Exchange) {
  const request = { ...options, command: "Status", reason: "preflight-status" } as const;
  return requestWithRetry(request, Math.min(options.timeoutMs, 500));
}

export function requestNativeServiceHostStopWithRetry(options: Exchange & { readonly reason: string }) {
  return requestWithRetry({ ...options, command: "Stop" }, 250);
}

async function requestWithRetry(request: ControlRequest, firstTimeoutMs: number): Promise<NativeHostCommandResult> {
  let result = await requestNativeServiceHostCommand({ ...request, timeoutMs: firstTimeoutMs });
  for (const pause of RETRY_PAUSES_MS) {
    if (result.accepted) break;
    await sleep(pause);
    result = await requestNativeServiceHostCommand({ ...request, timeoutMs: Math.min(request.timeoutMs, 1000) });
  }
  return result;
}
