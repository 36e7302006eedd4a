/** The one orderly way out. Until the slides workspace has closed it can be refused, and the program then goes on. */
import type { MessageBoxOptions } from "@quorvel/desktop";
import { errorMessage } from "../../../shared/index.ts";
import { attempt, logMain } from "../log.ts";
import type { Launcher } from "../state.ts";
import { requestedLifecycleIntent } from "./intent.ts";
import { tearDown } from "./teardown.ts";

/** What is left to do once a refused quit has ended: mostly, telling the person. */
type Refusal = () => unknown;

/** A request during a quit is dropped: the running one alone decides. */
export function beginQuit(launcher: Launcher): void {
  if (launcher.quitting) return;
  const quitting: Promise<void> = Promise.resolve()
    .then(() => quit(launcher))
    .then((refusal) => {
      // The browser's death has taken over meanwhile.
      if (launcher.quitting !== quitting) return;
      launcher.quitting = undefined;
      // The launches that came meanwhile are now this instance's to serve.
      launcher.relaunchAfterQuit = false;
      void attempt("quit notice", refusal);
    });
  launcher.quitting = quitting;
}

async function quit(launcher: Launcher): Promise<Refusal> {
  const { mainWindow, watchdog } = launcher;
  watchdog?.markUpgrading();
  try {
    await watchdog?.waitForIdle();
  } catch (error) {
    logMain(`quit blocked by backend recovery: ${errorMessage(error)}`, "ERROR");
    const box = { title: "暂时无法退出", message: "后台任务尚未结束，请稍后再次尝试退出。" };
    return resume(launcher, launcher.osShutdownOnly ? undefined : box);
  }

  const gate = launcher.slides?.gate;
  if (gate && !(await gate.drivePptxLifecycle(requestedLifecycleIntent(launcher)))) {
    logMain("before-quit cancelled by PPT workspace");
    return resume(launcher);
  }
  logMain("PPT quit permit acquired; stopping services");
  await attempt("saveWindowPlacement", mainWindow.saveWindowPlacement);
  await attempt("closing the embedded views", () => launcher.shell.views.destroyAll());
  const window = mainWindow.getMainWindow();
  if (window) void window.hide();
  else logMain("before-quit: no main window at quit time", "WARN");

  const closed = await gate?.shutDown();
  if (closed?.ok === false) {
    const box = { title: "无法完成退出", detail: closed.message };
    if (!closed.isResumable) return insistOnQuit(launcher, box);
    mainWindow.revealWindowInMode();
    return resume(launcher, { ...box, message: "退出未完成，已恢复编辑。可以稍后重试退出。" });
  }
  launcher.slides = undefined;
  return tearDown(launcher, 0);
}

function resume(launcher: Launcher, box?: MessageBoxOptions): Refusal {
  launcher.pendingTerminalEffect = undefined;
  if (!launcher.osShutdownOnly) launcher.watchdog?.clearUpgrading();
  return () =>
    box && launcher.app.dialogs.showMessageBox({ type: "error", ...box }, launcher.mainWindow.getMainWindow());
}

/** The editors are half closed and must not be used, so the only way is on. */
function insistOnQuit({ app, mainWindow }: Launcher, box: Partial<MessageBoxOptions>): Refusal {
  mainWindow.getMainWindow()?.page.setInputBlocked(true);
  return async () => {
    const message = "文稿正在完成关闭清理，请重试退出。";
    await app.dialogs.showMessageBox({ ...box, type: "error", message, buttons: ["重试退出"] });
    await app.quit();
  };
}
