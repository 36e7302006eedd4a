/** Repairs problems in the Windows shell that an installation or an upgrade may have left. */
import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { mkdir, unlink } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { ended, errorMessage } from "../../shared/index.ts";
import { appendLog, homeFolder, isCarrierId, type LogLevel, logUnsupported } from "../base/index.ts";
import type { ShellHost } from "./host.ts";

type Surroundings = Pick<ShellHost, "app" | "installation" | "preferences">;

const APP_NAME = "Lumaro";
const LEGACY_APP_NAME = "Quorvel";
const TOAST_APP_USER_MODEL_ID = APP_NAME;
const TRAY_NOTIFY_KEY =
  "HKCU\\Software\\Classes\\Local Settings\\Software\\Microsoft\\Windows\\CurrentVersion\\TrayNotify";

export function ensureAppUserModelId({ app, installation }: Surroundings): void {
  if (installation.system === "win32") logUnsupported(app.system.setAppUserModelId(TOAST_APP_USER_MODEL_ID));
}

/** Creates the shortcut in the start menu if it is missing. Never fails. */
export async function ensureStartMenuShortcut({ app, installation }: Surroundings): Promise<void> {
  if (installation.system !== "win32") return;
  const appData = process.env.APPDATA || join(homeFolder(), "AppData", "Roaming");
  const programs = join(appData, "Microsoft", "Windows", "Start Menu", "Programs");
  const shortcutOf = (name: string) => join(programs, name, `${name}.lnk`);
  const legacy = shortcutOf(LEGACY_APP_NAME);
  if (existsSync(legacy)) {
    await unlink(legacy).then(
      () => log(`removed legacy shortcut: ${legacy}`),
      (error) => log(`legacy shortcut delete failed: ${errorMessage(error)}`, "WARN"),
    );
  }
  try {
    await mkdir(join(programs, APP_NAME), { recursive: true });
    await app.system.writeShortcut(shortcutOf(APP_NAME), installation.launchCommand);
    log(`ensured Start Menu shortcut: ${shortcutOf(APP_NAME)}`);
  } catch (error) {
    log(`ensureStartMenuShortcut failed: ${errorMessage(error)}`, "WARN");
  }
}

/**
 * Clears the cache of tray icons, once. Otherwise Windows may go on showing the icon of an earlier carrier edition.
 * Returns whether it was cleared now.
 */
export async function repairTrayNotifyCacheOnce({ installation, preferences }: Surroundings): Promise<boolean> {
  const { QUORVEL_TRAY_NOTIFY_REPAIR_FORCE: force, QUORVEL_DISTRIBUTION_ID: edition = "" } = process.env;
  const isWanted = force === "1" || (installation.system === "win32" && isCarrierId(edition.trim().toLowerCase()));
  if (!isWanted || preferences.read("tray-notify-cache-repaired") === true) return false;
  for (const value of ["IconStreams", "PastIconsStream"]) {
    await ended(promisify(execFile)("reg", ["delete", TRAY_NOTIFY_KEY, "/v", value, "/f"], { windowsHide: true }));
  }
  preferences.write("tray-notify-cache-repaired", true);
  return true;
}

function log(text: string, level: LogLevel = "INFO"): void {
  appendLog(`[notifications] ${text}`, level, "notifications");
}
