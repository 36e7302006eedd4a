/**
 * Restarts the services for the watchdog. If possible, only the unresponsive API is restarted, under its running host.
 * Otherwise everything is.
 */
import {
  apiRoute,
  childHasExited,
  getNativeRuntimeState,
  type RestartTrigger,
  resolveServiceUrls,
  restartManagedServicesAndReload,
  type ServiceUrls,
  tryControlledBackendRecovery,
} from "../../services/index.ts";
import { logMain, tryOrLog } from "../log.ts";
import { reportDamagedStore } from "../startup/damaged-store.ts";
import type { ServicePlan } from "../startup/first-host.ts";
import { type Launcher, launchIdentity } from "../state.ts";
import { isUpdateTransactionActive } from "../update/transaction.ts";
import { adoptServiceHost } from "./service-host.ts";

export async function restartServices(
  launcher: Launcher,
  plan: ServicePlan,
  signal: AbortSignal,
  trigger: RestartTrigger,
): Promise<void> {
  const check = () => {
    signal.throwIfAborted();
    if (launcher.quitting || launcher.osShutdownOnly || isUpdateTransactionActive(launcher)) {
      throw new Error("Backend recovery superseded by application shutdown or update");
    }
  };
  check();
  if (trigger !== "probe-failure" && (await recoverInPlace(launcher, plan, signal))) return;
  check();
  launcher.activations.onFrontendLost();
  const awaitPage = launcher.recovery.connection.beginOutage();
  const { frontendUrl, apiUrl } = await restartManagedServicesAndReload({
    ...plan.options,
    serviceReadyTimeoutMs: plan.serviceReadyTimeoutMs,
    serviceChild: launcher.serviceChild,
    signal,
    check,
    publishChild: (handle) => adoptServiceHost(launcher, handle),
    reload(urls) {
      const hasMoved = urls.frontendUrl !== launcher.urls?.frontendUrl;
      adoptUrls(launcher, urls);
      // The services run again and are watched from now on, even while the page is still loading.
      void tryOrLog("bringing the page back after a restart", async () => {
        const fate = hasMoved ? "lost" : await awaitPage();
        if (fate === "overtaken") return;
        // Reloading a working page would lose the text that is being typed there.
        if (fate === "lost") await launcher.mainWindow.loadFrontend(urls.frontendUrl);
        launcher.activations.onFrontendLoaded();
        void launcher.decks.drain();
        await reportDamagedStore(launcher);
      });
    },
  });
  logMain(`watchdog restart ready: frontend=${frontendUrl} api=${apiUrl}`);
}

/** Restarts only the API. False if everything must be restarted. */
async function recoverInPlace(launcher: Launcher, plan: ServicePlan, signal: AbortSignal): Promise<boolean> {
  const { serviceChild: handle, urls } = launcher;
  if (handle?.profile !== "native" || childHasExited(handle.child) || !urls) return false;
  const control = getNativeRuntimeState(launcher.installation, handle);
  if (!control) {
    logMain("native host control state unavailable; using full-stack restart", "WARN");
    return false;
  }
  const apiReadyUrl = apiRoute(urls.apiUrl, "/health/ready");
  const { coordinator } = launcher.recovery;
  const result = await tryControlledBackendRecovery(
    {
      ...control,
      ...launchIdentity(launcher),
      apiReadyUrl,
      coordinator,
      isHostAlive: () => !childHasExited(handle.child),
    },
    signal,
  );
  if (result.outcome === "full-stack") {
    logMain(`controlled recovery fell back to full-stack: ${result.reason}`, "WARN");
    return false;
  }
  if (result.outcome === "controlled-succeeded") {
    // With random ports, the restarted API may have another address.
    await tryOrLog("post-controlled-recovery URL refresh", async () => {
      const { apiUrl } = await resolveServiceUrls(handle, { timeoutMs: plan.serviceReadyTimeoutMs, signal });
      adoptUrls(launcher, { ...urls, apiUrl });
    });
    logMain(`controlled backend recovery ready: api=${launcher.urls?.apiUrl}`);
  }
  return true;
}

function adoptUrls(launcher: Launcher, urls: ServiceUrls): void {
  launcher.urls = urls;
  launcher.watchdog?.setProbeUrl(urls.apiUrl);
}
