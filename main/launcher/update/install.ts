/** Carries out the page's request for an update. */
import { type BridgeResult, type DesktopPayload, ok } from "../../../shared/desktop/index.ts";
import { errorMessage } from "../../../shared/index.ts";
import { handleUpdateInstall, type UpdateInstallerContext } from "../../services/index.ts";
import { logMain } from "../log.ts";
import type { Launcher } from "../state.ts";
import { abortUpdateTransaction, beginUpdateTransaction, requestUpdateExit } from "./transaction.ts";

export async function installUpdate(
  launcher: Launcher,
  request: DesktopPayload<"update.install">,
): Promise<BridgeResult<void>> {
  const failed = await handleUpdateInstall(request, updateInstallerContext(launcher));
  return failed ? { ok: false, ...failed } : ok();
}

function updateInstallerContext(launcher: Launcher): UpdateInstallerContext {
  return {
    installation: launcher.installation,
    get apiUrl() {
      return launcher.urls?.apiUrl ?? "";
    },
    onUpdateTransactionStart: (reason) => beginUpdateTransaction(launcher, reason),
    onUpdateTransactionAbort: (failure) => abortUpdateTransaction(launcher, failure),
    waitForBackendRecovery: async () => launcher.watchdog?.waitForIdle(),
    prepareUpdate: (targetVersion) => preparePptxUpdate(launcher, targetVersion),
    verifyUpdate: async (targetVersion) =>
      (await launcher.slides?.host.verifyRecoveryDowngradePreparation(targetVersion)) ?? true,
    cancelPreparedShutdown: () => reopenDocuments(launcher),
    requestUpdateExit: (launch) => requestUpdateExit(launcher, launch),
    openPath: launcher.app.system.openPath,
  };
}

/** Prepares the presentations. They are saved to their files, since an older version can't read the recovery store. */
async function preparePptxUpdate(launcher: Launcher, targetVersion: string): Promise<boolean> {
  const { slides } = launcher;
  if (!slides) return true;
  if (!(await slides.gate.drivePptxLifecycle("install-update"))) return false;
  try {
    if (await slides.host.prepareRecoveryDowngrade(targetVersion)) return true;
  } catch (error) {
    logMain(`PPT update gate failed: ${errorMessage(error)}`, "ERROR");
  }
  await reopenDocuments(launcher);
  return false;
}

/** Makes the documents editable again, unless a quit has begun meanwhile. */
async function reopenDocuments({ quitting, slides }: Launcher): Promise<void> {
  if (!quitting) await slides?.gate.cancelPrepared();
}
