/** Stops the services. The shutdown marker is kept on disk for as long as any of them may still be running. */
import { spawn } from "node:child_process";
import { removeFile, removePipe, writeShutdownMarker } from "@quorvel/service-host";
import { deferred, errorMessage, withDeadline } from "../../../shared/index.ts";
import { appendLog } from "../../base/index.ts";
import { sanitizeChildEnv } from "../child-env.ts";
import { requestNativeServiceHostStopWithRetry } from "../native/control.ts";
import { placeOf } from "../site.ts";
import { stopCommand } from "./commands.ts";
import { childHasExited, type ServiceHostHandle, waitForChildExit } from "./handle.ts";
import { getNativeRuntimeState, type NativeHostControl } from "./runtime-state.ts";

const SUPERVISOR_GRACE_MS = 5000;

type BlockedCode =
  "NATIVE_SERVICE_HOST_STOP_FAILED" | "LEGACY_STOP_TIMEOUT" | "LEGACY_STOP_FAILED" | "LEGACY_STOP_SPAWN_FAILED";

/**
 * The result of a stop. "blocked" means that the end wasn't confirmed, so the ports may still be in use. `hostPid` is
 * only set for the native host.
 */
type ServiceStopResult = { readonly hostPid?: number | undefined; readonly instanceId?: string } & (
  | { readonly status: "stopped" | "already-stopped" }
  | { readonly status: "blocked"; readonly code: BlockedCode; readonly detail: string }
);

interface StopOptions {
  readonly handle: ServiceHostHandle;
  /** The reason for the stop, which is sent to the native host. */
  readonly reason?: "application-exit" | "watchdog-stop";
  readonly timeoutMs?: number;
}

const blocked = (code: BlockedCode, detail: string) => ({ status: "blocked", code, detail }) as const;

export async function stopManagedServices(options: StopOptions): Promise<ServiceStopResult> {
  const { handle, reason = "watchdog-stop", timeoutMs = 5000 } = options;
  if (handle.profile !== "native") return runStopScript(handle, timeoutMs);
  const marker = writeShutdownMarker(placeOf(handle.installation), "stop", handle.child.pid, "native");
  const control = getNativeRuntimeState(handle.installation, handle);
  try {
    return { ...(await stopNativeHost(handle, control, reason, timeoutMs)), hostPid: handle.child.pid };
  } finally {
    if (childHasExited(handle.child)) {
      removeFile(marker);
      if (control) removePipe(control.pipeName);
    }
  }
}

async function stopNativeHost(
  handle: ServiceHostHandle,
  control: NativeHostControl | undefined,
  reason: string,
  timeoutMs: number,
): Promise<ServiceStopResult> {
  const { child, installation } = handle;
  if (childHasExited(child)) return { status: "already-stopped" };
  const instance = control && { instanceId: control.instanceId };
  const { accepted, error = "unknown" } = control
    ? await requestNativeServiceHostStopWithRetry({ ...control, reason, timeoutMs: Math.min(timeoutMs, 3000) })
    : { accepted: false, error: "runtime state is missing PipeName or InstanceId" };
  if (!accepted) {
    if (childHasExited(child)) return { status: "already-stopped", ...instance };
    const code = "NATIVE_SERVICE_HOST_STOP_FAILED";
    appendLog(`[services] ${code}: projectRoot=${installation.root} error=${error}`, "ERROR", "services");
    return blocked(code, error);
  }
  appendLog(`[services] native stop accepted; waiting for host pid=${child.pid ?? "?"}`);
  if (await waitForChildExit(child, timeoutMs)) return { status: "stopped", ...instance };
  const detail = `native host did not exit within ${timeoutMs}ms`;
  appendLog(`[services] ${detail}; retaining shutdown marker`, "WARN");
  return { ...blocked("NATIVE_SERVICE_HOST_STOP_FAILED", detail), ...instance };
}

function runStopScript(handle: ServiceHostHandle, timeoutMs: number): Promise<ServiceStopResult> {
  const outcome = deferred<ServiceStopResult>();
  const script = spawnStopScript(handle, "stop", (error) =>
    outcome.resolve(blocked("LEGACY_STOP_SPAWN_FAILED", error.message)),
  );
  script.on("exit", (code) => {
    const detail = `stop script exited with code ${code}`;
    appendLog(`[services] ${detail}`);
    endSupervisor(handle);
    outcome.resolve(code === 0 ? { status: "stopped" } : blocked("LEGACY_STOP_FAILED", detail));
  });
  return withDeadline(outcome.promise, timeoutMs, () => {
    appendLog(`[services] stop script timed out after ${timeoutMs}ms; retaining shutdown marker`, "WARN");
    endSupervisor(handle);
    return blocked("LEGACY_STOP_TIMEOUT", `stop script did not exit within ${timeoutMs}ms`);
  });
}

/** Begins to stop the services in the script profile. The script continues after this process has ended. */
export function stopManagedServicesDetached({ handle }: Pick<StopOptions, "handle">): void {
  try {
    const script = spawnStopScript(handle, "background-stop", ({ message }) =>
      appendLog(`[services] detached stop process failed: ${message}`, "ERROR"),
    );
    script.unref();
    appendLog(`[services] detached stop spawned ${script.spawnargs.join(" ")}, pid=${script.pid ?? "?"}`);
  } catch (error) {
    appendLog(`[services] detached stop spawn failed: ${errorMessage(error)}`, "ERROR");
  }
}

/** Runs the stop script, which deletes the marker at its end. */
function spawnStopScript(
  handle: ServiceHostHandle,
  reason: "stop" | "background-stop",
  onError: (error: Error) => void,
) {
  const detached = reason === "background-stop";
  const { launcher, args, cwd } = stopCommand(handle, detached);
  const env = sanitizeChildEnv(handle.installation);
  const script = spawn(launcher, args, { cwd, env, detached, stdio: "ignore", windowsHide: true });
  const marker = writeShutdownMarker(placeOf(handle.installation), reason, script.pid, "powershell");
  return script.on("error", (error) => {
    removeFile(marker);
    onError(error);
  });
}

function endSupervisor({ child, installation }: ServiceHostHandle): void {
  if (!child.kill(installation.system === "win32" ? "SIGKILL" : "SIGTERM")) return;
  const escalation = setTimeout(() => child.kill("SIGKILL"), SUPERVISOR_GRACE_MS).unref();
  child.once("exit", () => clearTimeout(escalation));
}
