/** Interprets the output and the end of a service host. */
import { orElse } from "../../../shared/index.ts";
import {
  captureIncidentSnapshot,
  childHasExited,
  describeExitCode,
  examineHostDeath,
  type ServiceHostHandle,
} from "../../services/index.ts";
import { logMain } from "../log.ts";
import type { Launcher } from "../state.ts";

const CUTOVER_PROGRESS = "[cutover:progress]";

/** Makes a host the one that is stopped by a quit. */
export function adoptServiceHost(launcher: Launcher, handle: ServiceHostHandle): void {
  launcher.serviceChild = handle;
  const { child } = handle;
  const onExit = (code: number | null, signal: NodeJS.Signals | null) => {
    const death = examineHostDeath(handle);
    const details = `signal=${signal}, uptime=${death.uptimeSec}s, profile=${handle.profile}`;
    logMain(`service host exited with code ${code}, ${details}; ${describeExitCode(code, signal)}`, "WARN");
    // A logoff ends the host in the same way as a kill from outside.
    if (death.isExternal && !launcher.quitting && !launcher.osShutdownOnly && !launcher.startupCaptureOwned) {
      logMain(`service host death classified: ${death.deathKind}`, "ERROR");
      void captureIncidentSnapshot({ ...death, installation: launcher.installation, phase: "runtime" });
    }
    if (launcher.serviceChild === handle) launcher.watchdog?.notifyServiceHostExited(code ?? 0);
  };
  // The first host has been running for a while, and may have exited already.
  if (childHasExited(child)) onExit(child.exitCode, child.signalCode);
  else child.once("exit", onExit);
}

/** The progress of importing older conversations, which a backend may do once on macOS. */
export function cutoverMessage(system: NodeJS.Platform, line: string): string | undefined {
  if (system !== "darwin") return undefined;
  if (line.startsWith("[cutover:start]")) return "正在恢复历史会话数据，请耐心等待...";
  if (!line.startsWith(CUTOVER_PROGRESS)) return undefined;
  return orElse(() => {
    const { pct, done, total } = JSON.parse(line.slice(CUTOVER_PROGRESS.length));
    return `正在恢复历史会话数据... ${pct}% (${done}/${total})`;
  }, undefined);
}
