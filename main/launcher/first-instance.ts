/**
 * The instance that holds the lock. It handles the application's events for as long as the process lives, and starts
 * the program.
 */
import type { Launch } from "@quorvel/desktop";
import { setMainProcessFaultContextProvider } from "../base/index.ts";
import { onSecondLaunch, queueDocuments, takeOwnLaunch } from "./activation/launches.ts";
import { assembleLauncher } from "./assembly.ts";
import { logMain } from "./log.ts";
import { abandon } from "./quit/abandon.ts";
import { requestRestartExit } from "./quit/intent.ts";
import { beginQuit } from "./quit/sequence.ts";
import { handleStartupFailure } from "./startup/failure.ts";
import type { FirstHost } from "./startup/first-host.ts";
import { startUp } from "./startup/sequence.ts";
import type { Launcher, LaunchFacts } from "./state.ts";

/** The work and the requests that began while this module was being loaded. */
interface Meanwhile {
  readonly browserStarted: Promise<void>;
  readonly firstHost: Promise<FirstHost>;
  readonly earlyLaunches: readonly Launch[];
  readonly earlyFiles: readonly string[];
}

/**
 * How long to wait for news of the browser's end. When the browser crashes, its windows close first, and that must not
 * be taken for a quit by the person.
 */
const BROWSER_END_NOTICE_MS = 2000;

export async function runFirstInstance(facts: LaunchFacts, meanwhile: Meanwhile): Promise<void> {
  const launcher = assembleLauncher(facts);
  setMainProcessFaultContextProvider(() => launcher.startupState.getSnapshot());
  listen(launcher);
  takeOwnLaunch(launcher);
  queueDocuments(launcher, meanwhile.earlyFiles);
  for (const launch of meanwhile.earlyLaunches) onSecondLaunch(launcher, launch);
  try {
    await startUp(launcher, meanwhile.browserStarted, meanwhile.firstHost);
  } catch (error) {
    await handleStartupFailure(launcher, error);
  }
}

function listen(launcher: Launcher): void {
  const { app, mainWindow } = launcher;
  app.on("second-instance", (launch) => onSecondLaunch(launcher, launch));
  app.on("open-file", (path) => queueDocuments(launcher, [path]));
  app.on("activate", () => {
    if (launcher.quitting || mainWindow.getMainWindow()?.isVisible !== false) return;
    logMain("activate event: restoring hidden window");
    mainWindow.restoreFromTray();
  });
  app.on("all-windows-closed", () => {
    logMain("window-all-closed (default handler → app.quit)", "WARN");
    setTimeout(() => app.quit(), BROWSER_END_NOTICE_MS);
  });
  app.on("child-process-gone", (gone) => {
    if (gone.type === "browser") abandon(launcher);
    else launcher.gpu.handleChildProcessGone(gone, () => requestRestartExit(launcher));
  });
  app.on("before-quit", (request) => {
    request.preventDefault();
    beginQuit(launcher);
  });
  const onSignal = () => {
    launcher.workbooks?.host.markShuttingDown();
    void app.quit();
  };
  for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, onSignal);
  process.on("SIGHUP", () => onTerminalClosed(launcher));
}

/** Reacts to a closed terminal. On Windows the process is killed a few seconds later, which is too short for a question. */
function onTerminalClosed(launcher: Launcher): void {
  if (launcher.app.isReady) abandon(launcher, "the terminal has closed");
  else void launcher.app.exit(1);
}
