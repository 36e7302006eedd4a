/** Starts the program, from the main window to the state READY. Any error that this throws is a failed start. */
import { ended } from "../../../shared/index.ts";
import {
  appendLog,
  parseActivationUri,
  SLOW_BROWSER,
  showWithoutWindow,
  writeToStandardError,
} from "../../base/index.ts";
import { injectMigratedSessionCookie, keepSessionCookiePersisted, registerProgram } from "../../shell/index.ts";
import { watchLaunchFiles } from "../activation/launches.ts";
import { queueXlsxDocuments } from "../activation/workbooks.ts";
import { openRecoveredWorkbook } from "../documents/recovered.ts";
import { migrateVespinUserData } from "../edition/data-move.ts";
import { pellixDownloadUrl } from "../edition/pellix.ts";
import { logMain, tryOrLog } from "../log.ts";
import { enterOsShutdownOnly } from "../quit/intent.ts";
import { serveRequests } from "../requests/handlers.ts";
import { CONFIGURE_EXCEL_ADDIN, EXIT_AFTER_CONFIGURE } from "../settings.ts";
import type { Launcher } from "../state.ts";
import { emitResourceSample } from "../supervision/resource-sample.ts";
import { superviseServices } from "../supervision/watchdog.ts";
import { consumePendingUpdateAttempt } from "../update/attempt-report.ts";
import { reportDamagedStore } from "./damaged-store.ts";
import type { FirstHost } from "./first-host.ts";
import { installMacosFonts } from "./macos-fonts.ts";
import { bringUpServices } from "./services.ts";

const SERVICES_ORIGIN = "https://127.0.0.1";
/** How long the page has for its first screen before the slides engine loads, which blocks this thread. */
const FIRST_SCREEN_MS = 1000;
const SETTLING_DELAY_MS = 3000;
/**
 * When to mention that there is still no window. A browser that hangs is only given up after a minute. Who has started
 * the program without a terminal gets a page about it, but not while the computer is merely busy after a login.
 */
const SLOW_BROWSER_MS = { terminal: 10_000, page: 30_000 };
/** How long the splash page is delayed. If the services are ready sooner, it would only delay the conversation page. */
const SPLASH_DELAY_MS = 200;

export async function startUp(
  launcher: Launcher,
  browserStarted: Promise<void>,
  firstHost: Promise<FirstHost>,
): Promise<void> {
  const { installation, mainWindow, shell, activations, development } = launcher;
  appendLog(`[main] projectRoot resolved to ${installation.root}`);
  const moved = development ? null : migrateVespinUserData(installation.system);
  if (moved) appendLog(`[vespin-user-data-migration] completed: ${JSON.stringify(moved)}`, "INFO", "main");

  // The services start at the same time as the browser. A failure is handled later, when there is a page to show it.
  const servicesStarted = bringUpServices(launcher, firstHost);
  let areServicesUp = false;
  const servicesUp = servicesStarted.then(() => {
    areServicesUp = true;
  });
  void ended(servicesUp);
  // The subscription starts a process, and this thread only has time for that while the browser starts.
  launcher.app.system.power.on("shutdown", () => enterOsShutdownOnly(launcher));
  launcher.app.system.power.on("session-end", () => {
    enterOsShutdownOnly(launcher);
    void launcher.app.quit();
  });
  const notices = [
    setTimeout(writeToStandardError, SLOW_BROWSER_MS.terminal, SLOW_BROWSER),
    setTimeout(showSlowBrowser, SLOW_BROWSER_MS.page, launcher),
  ];
  try {
    await browserStarted;
    logMain("app.whenReady fired");
    await openMainWindow(launcher);
  } finally {
    notices.forEach(clearTimeout);
  }
  // This must not happen earlier. Until a browser has shown a window, it may be replaced by another one with different
  // cookies.
  const cookieInjected = servicesStarted.then(({ frontendUrl }) => injectMigratedSessionCookie(launcher, frontendUrl));
  void ended(cookieInjected);
  const showSplash = () => mainWindow.showSplash(pellixDownloadUrl(installation));
  if (areServicesUp) setTimeout(showSplash, SPLASH_DELAY_MS).unref();
  else showSplash();
  const services = await servicesStarted;
  await cookieInjected;
  if (launcher.args.includes(CONFIGURE_EXCEL_ADDIN)) {
    const { configureExcelAddinOnStartup } = await import("./excel-addin.ts");
    await configureExcelAddinOnStartup(services.apiUrl);
    if (launcher.args.includes(EXIT_AFTER_CONFIGURE)) {
      logMain("configure-only startup finished; exiting without loading the frontend");
      void launcher.app.quit();
    }
  }

  // This must not happen before the splash page has loaded, since this thread serves it.
  await mainWindow.splash?.arrived;
  const { startSlides } = await import("../slides/start.ts");
  await launcher.quitting;
  await startSlides(launcher, services);
  const { startWorkbooks } = await import("../workbooks/start.ts");
  await launcher.quitting;
  await startWorkbooks(launcher, services);
  queueXlsxDocuments(launcher, launcher.args, process.cwd());
  await mainWindow.splash?.shown;
  await mainWindow.loadFrontend(services.frontendUrl);
  activations.onFrontendLoaded();
  await launcher.decks.drain();
  logMain("frontend ready; startup phase complete");

  keepSessionCookiePersisted(launcher, () => launcher.urls?.frontendUrl ?? "");
  void tryOrLog("createTray", () => shell.tray.createTray());
  launcher.pet.initializeDesktopPet();
  await mainWindow.applyWindowPlacement();
  void tryOrLog("restorePreventSleepFromPrefs", () => shell.sleepBlocking.restorePreventSleepFromPrefs());
  mainWindow.setCloseActionHandler(() => shell.closeAction.decide());
  mainWindow.setActivationHandler((uri) => {
    const activation = parseActivationUri(uri);
    logMain(`activation handler dispatched: kind=${activation.kind}`);
    activations.dispatchActivation(activation);
  });
  await launcher.quitting;
  if (development) logMain("dev mode: skipping backend watchdog (dev servers managed externally)");
  else superviseServices(launcher, services);

  launcher.startupState.update({ phase: "READY", message: "Lumaro 已启动" });
  appendLog("[main] Phase 1b-iii ready. Watchdog + notifications wired.");
  void consumePendingUpdateAttempt(launcher);
  void reportDamagedStore(launcher);
  setTimeout(offerRecoveredWork, FIRST_SCREEN_MS, launcher).unref();
  setTimeout(settle, SETTLING_DELAY_MS, launcher).unref();
}

function showSlowBrowser({ app }: Launcher): void {
  logMain("the browser has shown no window yet", "WARN");
  void tryOrLog("page about the slow browser", () => showWithoutWindow(app, SLOW_BROWSER), "WARN");
}

function offerRecoveredWork(launcher: Launcher): void {
  const { slides, workbooks, quitting } = launcher;
  if (quitting) return;
  void workbooks?.host.offerRecoveredWork((path) => openRecoveredWorkbook(launcher, path));
  // This also loads the engine, so that the first presentation opens sooner.
  void tryOrLog("offering recovered work", () => slides?.host.offerRecoveredWork(slides.openRecovered), "ERROR");
}

/** Runs the tasks that can wait. They start processes, which would delay the page's first screen. */
function settle(launcher: Launcher): void {
  const { app, installation, mainWindow, shell } = launcher;
  void emitResourceSample(launcher, { causeCode: "RESOURCE_STARTUP_COMPLETE" });
  void mainWindow.watchDisplays();
  void registerProgram(shell);
  void tryOrLog("macOS font install", () => installMacosFonts(installation, app.paths));
}

async function openMainWindow(launcher: Launcher): Promise<void> {
  const { mainWindow, development, pptxSurfaceMode, xlsxSurfaceMode } = launcher;
  serveRequests(launcher);
  const { page } = await mainWindow.createMainWindow({
    pptxSurfaceMode,
    xlsxSurfaceMode,
    frontendOrigin: development?.frontendUrl ?? SERVICES_ORIGIN,
  });
  launcher.recovery.monitor.attach(page);
  page.on("load-started", () => {
    launcher.activations.onNavigation();
    launcher.recovery.connection.onNavigation();
  });
  // The system may have kept the window in the background, if an installer or the login has started the program.
  mainWindow.bringToFront();
  watchLaunchFiles(launcher);
}
