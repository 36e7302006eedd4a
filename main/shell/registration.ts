/** Registers the program with the system at every start. A failure doesn't prevent the start. */
import { errorMessage } from "../../shared/index.ts";
import { appendLog, logUnsupported, URL_SCHEMES } from "../base/index.ts";
import { restartApp, type ShellHost } from "./host.ts";
import { buildMacMenuTemplate } from "./menu-templates.ts";
import type { ShellServices } from "./services.ts";
import { systemMenuLocale } from "./shell-language.ts";
import { ensureAppUserModelId, ensureStartMenuShortcut, repairTrayNotifyCacheOnce } from "./windows-repairs.ts";

const TRAY_CACHE_CLEARED =
  "cleared stale Windows notification-icon cache; tray icon needs one Explorer re-read (reboot/reconnect/explorer restart) to surface reliably";

/** Registers the program. This runs the system's tools, so it is best done after the window has been painted. */
export async function registerProgram({ host, autoStart }: ShellServices): Promise<void> {
  ensureAppUserModelId(host);
  await Promise.all([
    step("scheme registration", () => registerProtocol(host), "registered as the handler of the URL schemes"),
    step("application menu", () => setupApplicationMenu(host)),
    ensureStartMenuShortcut(host),
    step("auto-start repair", () => autoStart.repairAutoStartIfEnabled(), "repaired enabled auto-start Run entry"),
    step("tray-notify cache repair", () => repairTrayNotifyCacheOnce(host), TRAY_CACHE_CLEARED),
  ]);
}

/** Registers the program for its two URL schemes. Returns whether the system has accepted both. */
async function registerProtocol({ app, installation: { launchCommand, system } }: ShellHost): Promise<boolean> {
  const outcomes = [];
  for (const scheme of URL_SCHEMES) outcomes.push(await app.system.registerUrlScheme(scheme, launchCommand, system));
  return outcomes.every(({ ok }) => ok);
}

async function step(name: string, work: () => Promise<unknown>, whenDone?: string): Promise<void> {
  try {
    if ((await work()) && whenDone) appendLog(`[main] ${whenDone}`, "INFO", "main");
  } catch (error) {
    appendLog(`[main] ${name} failed: ${errorMessage(error)}`, "WARN", "main");
  }
}

/** Sets the menu bar on macOS. On other systems, the program's windows have none. */
async function setupApplicationMenu(host: ShellHost): Promise<void> {
  if (host.installation.system !== "darwin") return;
  const menus = buildMacMenuTemplate(await systemMenuLocale(host), () => restartApp(host));
  logUnsupported(host.app.system.setApplicationMenu(menus));
}
