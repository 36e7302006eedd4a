/**
 * The first steps of every launch, until it knows whether it is the first. This loads little, since most launches end
 * here.
 */
import { randomUUID } from "node:crypto";
import type { DesktopApp, Launch } from "@quorvel/desktop";
import { ended, errorMessage } from "../../shared/index.ts";
import {
  appendLog,
  bootstrap,
  configureLumaroUserDataRoot,
  createDesktopApp,
  decksAmong,
  engineSettings,
  FIRST_BOUNDS,
  type Installation,
  isSchemeUri,
  launcherProxy,
  Preferences,
  readWindowPlacement,
  resolveXlsxSurfaceMode,
} from "../base/index.ts";
import { createEnvelope } from "./activation/envelope.ts";
import { passOnLaunch } from "./activation/hand-over.ts";
import { GpuCompatibility } from "./engine/gpu-compat.ts";
import { logMain, tryOrLog } from "./log.ts";
import { developmentUrls, resolvePptxSurfaceMode } from "./settings.ts";

/** Runs a launch. Resolves when the start has succeeded or failed; the program then runs until it is quit. */
export async function runLauncher(installation: Installation): Promise<void> {
  const args = process.argv.slice(2);
  const development = developmentUrls();
  if (development) process.env.SUPPORT_DEV_TOOLS = "1";
  const app = createDesktopApp();
  const fail = async (error: unknown) => {
    const { failBeforeLock } = await import("./startup/failure.ts");
    return failBeforeLock(app, installation, error);
  };
  try {
    // This comes before the first log entry, since the data folder contains the log of an installed program.
    configureLumaroUserDataRoot();
  } catch (error) {
    return fail(error);
  }
  bootstrap();
  appendLog("[main] launcher starting");
  const pptxSurfaceMode = resolvePptxSurfaceMode();
  const xlsxSurfaceMode = resolveXlsxSurfaceMode();
  const gpu = new GpuCompatibility(app.paths.userData, args);

  // Other launches can send requests as soon as this process has the lock, and none may be lost, since it may contain a
  // login code.
  const earlyLaunches: Launch[] = [];
  const earlyFiles: string[] = [];
  const collectors = [
    app.on("second-instance", (launch) => earlyLaunches.push(launch)),
    app.on("open-file", (path) => earlyFiles.push(path)),
  ];
  const envelope = createEnvelope(decksAmong(args, process.cwd()));
  let hasLock: boolean;
  try {
    hasLock = await app.requestSingleInstanceLock(envelope);
  } catch (error) {
    return fail(error);
  }
  logInstance(app, installation, hasLock);
  if (!hasLock) {
    const uri = args.find(isSchemeUri);
    await tryOrLog("activation payload write", () => passOnLaunch(installation.system, app.paths, uri, envelope));
    logMain("another instance holds the lock; exiting");
    return app.exit(0);
  }

  const browserStarted = app.start({
    ...engineSettings(installation),
    ...gpu.engineSettings(),
    ...launcherProxy(app.paths.appData),
    firstBounds: readWindowPlacement(new Preferences(app.paths.userData)) ?? FIRST_BOUNDS,
    acceptsCertificate: async (address) => (await import("../services/index.ts")).isOwnService(address),
  });
  // The start-up handles this failure when it needs the browser.
  browserStarted.catch((error) => logMain(`the browser did not start: ${errorMessage(error)}`, "ERROR"));
  const facts = { launchId: randomUUID(), app, installation, args, development, pptxSurfaceMode, xlsxSurfaceMode, gpu };
  const { startFirstHost } = await import("./startup/first-host.ts");
  const firstHost = startFirstHost(facts);
  void ended(firstHost);
  const { runFirstInstance } = await import("./first-instance.ts");
  for (const stop of collectors) stop();
  await runFirstInstance(facts, { browserStarted, firstHost, earlyLaunches, earlyFiles });
}

function logInstance(app: DesktopApp, { version }: Installation, singleInstanceLockAcquired: boolean): void {
  const instance = {
    pid: process.pid,
    parentPid: process.ppid,
    executablePath: process.execPath,
    appName: app.name,
    buildVersion: version,
    userDataPath: app.paths.userData,
    backendDataRoot: process.env.LUMARO_USER_DATA_ROOT,
    singleInstanceLockAcquired,
  };
  logMain(`instance ${JSON.stringify(instance)}`);
}
