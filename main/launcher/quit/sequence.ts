/**
 * Runs a quit in order. Until the slides workspace has closed, the quit can be refused, and the program then continues.
 */
import type { MessageBoxOptions } from "@quorvel/desktop";
import { errorMessage } from "../../../shared/index.ts";
import { deferredUpdateEffect, spawnDeferredUpdateExecutor, type UpdateExecutorLaunch } from "../../services/index.ts";
import { ask, unsavedAtQuit } from "../../slides/host/index.ts";
import { logMain, tryOrLog } from "../log.ts";
import type { Launcher } from "../state.ts";
import { isUpdateTransactionActive } from "../update/transaction.ts";
import { requestedLifecycleIntent } from "./intent.ts";
import { tearDown } from "./teardown.ts";

const UPDATE_CANCELLED = {
  type: "warning",
  title: "应用更新未完成",
  message: "演示文稿未能安全关闭，本次更新已取消。请保存并关闭演示文稿后重试更新。",
} as const;

/** The last step of a refused quit. It usually tells the person the reason. */
type Refusal = () => unknown;

/** Begins a quit. A request during a running quit is ignored. */
export function beginQuit(launcher: Launcher): void {
  if (launcher.quitting) return;
  const quitting: Promise<void> = Promise.resolve()
    .then(() => quit(launcher))
    .catch((error) => {
      logMain(`quit failed: ${errorMessage(error)}`, "ERROR");
      launcher.mainWindow.revealWindowInMode();
      return resume(launcher);
    })
    .then((refusal) => {
      // The browser has crashed meanwhile, and that is handled elsewhere.
      if (launcher.quitting !== quitting) return;
      launcher.quitting = undefined;
      // The program continues, so it handles the launches that came meanwhile itself.
      launcher.relaunchAfterQuit = false;
      void tryOrLog("quit notice", refusal);
    });
  launcher.quitting = quitting;
}

async function quit(launcher: Launcher): Promise<Refusal> {
  const { mainWindow, watchdog, workbooks } = launcher;
  workbooks?.quit.beginQuiesce();
  watchdog?.markUpgrading();
  try {
    await watchdog?.waitForIdle();
  } catch (error) {
    logMain(`quit blocked by backend recovery: ${errorMessage(error)}`, "ERROR");
    const notice = { title: "暂时无法退出", message: "后台任务尚未结束，请稍后再次尝试退出。" };
    const box = launcher.osShutdownOnly ? undefined : notice;
    // The workbooks are partly closed and can't be reopened, so the next quit continues from here.
    if (workbooks?.quit.cleanupPending) return refusalWith(launcher, box);
    // An update had prepared the documents for this quit, which was refused.
    if (!isUpdateTransactionActive(launcher)) await tryOrLog("reopening", () => launcher.slides?.gate.cancelPrepared());
    return resume(launcher, box);
  }

  const gate = launcher.slides?.gate;
  const isUpdate = requestedLifecycleIntent(launcher) === "install-update";
  if (gate && !(await gate.drivePptxLifecycle(requestedLifecycleIntent(launcher)))) {
    logMain("before-quit cancelled by PPT workspace");
    return resume(launcher, isUpdate ? UPDATE_CANCELLED : undefined);
  }
  const refusal = await closeWorkbooks(launcher);
  if (refusal) return refusal;
  logMain("PPT quit permit acquired; stopping services");
  await tryOrLog("saveWindowPlacement", mainWindow.saveWindowPlacement);
  await tryOrLog("closing the embedded views", () => launcher.shell.views.destroyAll());
  const window = mainWindow.getMainWindow();
  if (window) void window.hide();
  else logMain(`before-quit: main window ${mainWindow.wasCreated ? "destroyed" : "null"} at quit time`, "WARN");

  const update = pendingUpdate(launcher);
  const closed = await gate?.shutDown(update && deferredUpdateEffect(update));
  if (closed?.ok === false) {
    const box = { title: update ? "无法完成更新安装" : "无法完成退出", detail: closed.message };
    if (!closed.isResumable) return insistOnQuit(launcher, box);
    mainWindow.revealWindowInMode();
    const message = update
      ? "更新未完成，已恢复当前版本。可稍后重试更新。"
      : "退出未完成，已恢复编辑。可以稍后重试退出。";
    return resume(launcher, { ...box, message });
  }
  launcher.slides = undefined;
  try {
    await startUpdate(launcher, closed?.isUpdateCommitted);
  } catch (error) {
    const detail = errorMessage(error);
    logMain(`terminal effect failed after commit: ${detail}`, "ERROR");
    mainWindow.revealWindowInMode();
    const message = "演示文稿已安全关闭，但后续操作启动失败。";
    return resume(launcher, { title: "无法启动更新", message, detail });
  }
  return tearDown(launcher, 0);
}

/**
 * Closes the workbooks. This comes after the presentations, which can still be given back: a stopped workbook host
 * can't. Undefined when all workbooks have closed.
 */
async function closeWorkbooks(launcher: Launcher): Promise<Refusal | undefined> {
  const { workbooks, slides, osShutdownOnly } = launcher;
  try {
    // While the system shuts down, there is no time for a question. Unsaved changes are offered when the workbook is
    // opened again.
    await (osShutdownOnly ? workbooks?.host.abandon() : workbooks?.quit.stop(await decideOnWorkbooks(launcher)));
    workbooks?.surfaces.dispose();
    launcher.workbooks = undefined;
    return undefined;
  } catch (error) {
    const detail = errorMessage(error);
    if (workbooks?.quit.cleanupPending) {
      logMain(`Xlsx close cleanup pending: ${detail}`, "ERROR");
      return insistOnQuit(launcher, { title: "无法完成退出", detail }, "工作簿正在完成关闭清理，请重试退出。");
    }
    logMain(`Xlsx close cancelled: ${detail}`);
    await tryOrLog("reopening", () => slides?.gate.cancelPrepared());
    return resume(launcher);
  }
}

/** Asks about unsaved workbooks. Several are covered by one question. A single workbook asks itself, with its name. */
async function decideOnWorkbooks({ app, mainWindow, slides, workbooks }: Launcher) {
  if (slides?.gate.workbookDecision) return slides.gate.workbookDecision;
  const names = (await workbooks?.host.unsavedNames()) ?? [];
  if (names.length < 2) return undefined;
  mainWindow.bringToFront();
  const decision = await ask(app, unsavedAtQuit([], true, names), mainWindow.getMainWindow());
  if (decision === "cancel") throw new Error("Xlsx window close was cancelled");
  return decision;
}

/** Starts the update's executor, which installs the update once this process has ended. */
async function startUpdate(launcher: Launcher, isCommitted = false): Promise<void> {
  const update = pendingUpdate(launcher);
  if (isCommitted) {
    logMain("armed update executor received its post-workspace commit marker", "WARN");
  } else if (update) {
    const pid = await spawnDeferredUpdateExecutor(update);
    logMain(`update executor launched after PPT workspace shutdown commit pid=${pid ?? "unknown"}`, "WARN");
  }
}

function pendingUpdate({ pendingTerminalEffect: effect }: Launcher): UpdateExecutorLaunch | undefined {
  return effect?.kind === "install-update" ? effect.launch : undefined;
}

function resume(launcher: Launcher, box?: MessageBoxOptions): Refusal {
  launcher.pendingTerminalEffect = undefined;
  // If the workbooks had closed already, their host is started again.
  if (launcher.workbooks) launcher.workbooks.quit.cancelQuiesce();
  else if (!launcher.osShutdownOnly) void launcher.restartWorkbooks?.();
  // While an update is being prepared, the watchdog stays paused.
  if (!launcher.osShutdownOnly && !isUpdateTransactionActive(launcher)) launcher.watchdog?.clearUpgrading();
  return refusalWith(launcher, box);
}

function refusalWith({ app, mainWindow }: Launcher, box?: MessageBoxOptions): Refusal {
  return () => box && app.dialogs.showMessageBox({ type: "error", ...box }, mainWindow.getMainWindow());
}

/**
 * Shows a failure after which the editors are partly closed and can't be used any more. The person can only continue
 * the quit.
 */
function insistOnQuit(
  { app, mainWindow }: Launcher,
  box: Partial<MessageBoxOptions>,
  message = "文稿正在完成关闭清理，请重试退出。",
): Refusal {
  mainWindow.getMainWindow()?.page.setInputBlocked(true);
  return async () => {
    await app.dialogs.showMessageBox({ ...box, type: "error", message, buttons: ["重试退出"] });
    await app.quit();
  };
}
