/** Collects the information that helps with a problem into a single file. */
import { routeBody, routePath } from "../../../../shared/conversation/index.ts";
import { errorMessage, pause } from "../../../../shared/index.ts";
import { toast } from "../../../ui-kit/index.ts";
import { apiFetch, successfulResponse } from "../../backend-access/index.ts";
import { invokeDesktopChannel, isDesktopApp, saveToDownloads } from "../../desktop/index.ts";
import { detectClientPlatform } from "./client-platform.ts";
import { t } from "./texts.ts";

const TIMEOUT_MS = 60_000;
/** After this time the menu has disappeared, and is no longer in the screenshot. */
const MENU_MS = 250;

/** Asks the desktop for its logs and a screenshot. Either can be missing. */
async function askDesktop() {
  await pause(MENU_MS);
  const [picture, systemInfo] = await Promise.all([
    invokeDesktopChannel("diagnostics.captureWindow").catch(() => undefined),
    invokeDesktopChannel("diagnostics.getSystemInfo").catch(() => undefined),
  ]);
  const bytes = picture && Uint8Array.from(atob(picture), (letter) => letter.charCodeAt(0));
  return {
    ...(systemInfo && { systemInfo: { ...systemInfo } }),
    ...(bytes && { screenshot: new File([bytes], "window.png", { type: "image/png" }) }),
  };
}

export function describeLogCollectionError(error: unknown): string {
  if (!(error instanceof Error)) return t.logsFailed();
  const message = errorMessage(error);
  if (/^failed to fetch$|networkerror|load failed/i.test(message)) return t.logsNeedRestart();
  if (error.name === "AbortError" || error.name === "TimeoutError" || message.includes("aborted"))
    return t.logsTimeout();
  return message;
}

export async function collectDiagnostics(): Promise<void> {
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  const working = toast(t.collecting(), { duration: 0 });
  try {
    const fromDesktop = isDesktopApp() ? await askDesktop() : {};
    const systemInfo = fromDesktop.systemInfo ?? { ...(await detectClientPlatform("browser")) };
    const request = { method: "POST", signal, ...routeBody("collectDiagnostics", { ...fromDesktop, systemInfo }) };
    const answer = await successfulResponse(apiFetch(routePath("collectDiagnostics"), request), signal);
    await saveToDownloads(t.diagnosticsFile({ date: new Date().toLocaleDateString("sv") }), await answer.blob());
    // The screenshot shows what was open in the window, which may be confidential.
    if (fromDesktop.screenshot) toast(t.hasPicture(), { tone: "warning", duration: 10_000 });
  } catch (error) {
    toast(describeLogCollectionError(error), { title: t.notCollected(), tone: "error" });
  } finally {
    working();
  }
}
