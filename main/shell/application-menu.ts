import { logLack } from "../base/index.ts";
import { restartApp, type ShellHost } from "./host.ts";
import { buildMacMenuTemplate } from "./menu-templates.ts";
import { systemMenuLocale } from "./shell-language.ts";

/** Only macOS has a menu bar; elsewhere the program's windows show none. */
export async function setupApplicationMenu(host: ShellHost): Promise<void> {
  if (host.installation.system !== "darwin") return;
  const menus = buildMacMenuTemplate(await systemMenuLocale(host), () => restartApp(host));
  logLack(host.app.system.setApplicationMenu(menus));
}
