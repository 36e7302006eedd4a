/** Starts the local services, finds their addresses and waits until they respond. */
import { setTimeout as pause } from "node:timers/promises";
import { ended, errorMessage } from "../../../shared/index.ts";
import { appendLog } from "../../base/index.ts";
import {
  captureIncidentSnapshot,
  examineHostDeath,
  NativeServiceHostError,
  resolveServiceUrls,
  type ServiceUrls,
  startManagedServices,
  waitForServices,
} from "../../services/index.ts";
import { logMain } from "../log.ts";
import type { Launcher } from "../state.ts";
import { adoptServiceHost, cutoverMessage } from "../supervision/service-host.ts";
import type { FirstHost, ServicePlan } from "./first-host.ts";

export type StartedServices = ServicePlan & ServiceUrls;

const HOST_STARTUP_ATTEMPT_LIMIT = 3;
const HOST_STARTUP_RETRY_DELAY_MS = 2000;

export async function bringUpServices(launcher: Launcher, firstHost: Promise<FirstHost>): Promise<StartedServices> {
  const { startupState, development } = launcher;
  const first = await firstHost;
  const plan = { ...first.plan, options: { ...first.plan.options, onStdoutLine } };
  const urls = development ?? (await startHost(launcher, plan, first.handle));
  const addresses = `frontend=${urls.frontendUrl} api=${urls.apiUrl || "(unset)"}`;
  logMain(
    development
      ? `dev mode: using ${addresses} (skipping startManagedServices)`
      : `service urls resolved: ${addresses}`,
  );
  launcher.urls = urls;

  startupState.update({ phase: "PROBING_SERVICES", message: "正在检查 Redis、API 和前端健康状态..." });
  await waitForServices({
    ...urls,
    serviceHandle: launcher.serviceChild,
    timeoutMs: plan.serviceReadyTimeoutMs,
    onProgress({ frontendReady, apiReady }) {
      appendLog(`[main] waitForServices progress: frontend=${frontendReady}, api=${apiReady}`);
      if (!frontendReady || !apiReady)
        startupState.update({ phase: "PROBING_SERVICES", message: "正在启动本地服务..." });
    },
  });
  return { ...plan, ...urls };

  function onStdoutLine(line: string): void {
    const message = cutoverMessage(launcher.installation.system, line);
    if (message) startupState.update({ phase: "RESOLVING_SERVICES", message });
  }
}

/** Starts the host, and repeats that twice if it was killed from outside, as security software does. */
async function startHost(launcher: Launcher, plan: ServicePlan, first: FirstHost["handle"]): Promise<ServiceUrls> {
  const { installation, startupState } = launcher;
  if (installation.system === "darwin") {
    const { carryLegacyDataOver } = await import("../legacy-data/carry-over.ts");
    await carryLegacyDataOver(launcher);
  }
  startupState.update({ phase: "RECOVERING_HOST", message: "正在检查上一次本地服务是否已安全退出..." });
  for (let attempt = 1; ; attempt++) {
    const started = attempt === 1 ? first : undefined;
    if (!started) await launcher.quitting;
    const handle = await (started ?? startManagedServices(plan.options));
    // If the host was killed at once, the code below handles that.
    launcher.startupCaptureOwned = true;
    adoptServiceHost(launcher, handle);
    logMain(`services host spawned (attempt ${attempt}), pid=${handle.child.pid ?? "n/a"}`);
    // Loading the editors' hosts blocks this thread, which has little to do until the services and the browser are
    // ready. A failure is handled later, when the start-up needs them.
    void ended(import("../slides/start.ts").then(() => import("../workbooks/start.ts")));
    startupState.update({ phase: "RESOLVING_SERVICES", message: "本地服务已启动，正在获取服务地址..." });
    try {
      return await resolveServiceUrls(handle, { timeoutMs: plan.serviceReadyTimeoutMs });
    } catch (cause) {
      const death = examineHostDeath(handle);
      if (launcher.quitting || launcher.osShutdownOnly || !death.isExternal) throw cause;
      logMain(
        `startup host death classified: ${death.deathKind} (attempt ${attempt}/${HOST_STARTUP_ATTEMPT_LIMIT})`,
        "ERROR",
      );
      await captureIncidentSnapshot({ ...death, installation, phase: "startup", attempt });
      if (attempt === HOST_STARTUP_ATTEMPT_LIMIT) {
        throw new NativeServiceHostError("NATIVE_SERVICE_HOST_SUSPECTED_EXTERNAL_KILL", errorMessage(cause), { cause });
      }
    } finally {
      launcher.startupCaptureOwned = false;
    }
    logMain("retrying native service host spawn after suspected external termination", "WARN");
    await pause(HOST_STARTUP_RETRY_DELAY_MS);
  }
}
