/**
 * The Orlet edition can't start without its carrier's assistant. If that is missing, the splash page tells where to get
 * it.
 */
import type { DesktopApp } from "@quorvel/desktop";
import { type BridgeResult, failure, ok } from "../../../shared/desktop/index.ts";
import { appendLog, type Installation, readSetting } from "../../base/index.ts";

export const ORLET_PELLIX_NOT_INSTALLED = "ORLET_PELLIX_NOT_INSTALLED";

export function pellixDownloadUrl(installation: Installation): string | undefined {
  return readSetting(installation, "QUORVEL_PELLIX_DOWNLOAD_URL");
}

/** Opens the assistant's download page. The address is set by the main process, never by a page. */
export async function handlePellixOpenWebsite(
  app: DesktopApp,
  installation: Installation,
): Promise<BridgeResult<void>> {
  const url = pellixDownloadUrl(installation) ?? "";
  const outcome = await app.system.openExternal(url);
  if (outcome.ok) appendLog(`[pellix-dialog] opened website ${url}`, "INFO", "pellix-dialog");
  else appendLog(`[pellix-dialog] openExternal failed: ${outcome.message}`, "ERROR", "pellix-dialog");
  return outcome.ok ? ok() : failure("OPEN_EXTERNAL_FAILED", `Error: ${outcome.message}`);
}
