import { readFile } from "node:fs/promises";
import { type Unsupported, unsupported } from "../base/unsupported.ts";
import { ignore, within } from "../base/waiting.ts";
import { connectSessionBus } from "../system/session-bus.ts";
import type { SystemPage } from "../system/system-page.ts";
import { createNotifyIcon } from "./notify-icon.ts";
import { createStatusNotifier } from "./status-notifier.ts";
import { TRAY_ICON_SIDE, type Tray, type TrayOptions } from "./tray.ts";

const CONNECT_LIMIT_MS = 5000;

export async function createTray(
  page: SystemPage,
  system: NodeJS.Platform,
  options: TrayOptions,
  onSessionEnd: () => void,
): Promise<Tray | Unsupported> {
  const content = async () => ({
    ...options,
    onSessionEnd,
    rgba: await iconPixels(page, options.iconPath).catch(ignore),
  });
  if (system === "darwin") return unsupported("tray");
  if (system === "win32") return (await createNotifyIcon(await content())) ?? unsupported("tray");
  const connecting = connectSessionBus(process.env.DBUS_SESSION_BUS_ADDRESS);
  const bus = await within(CONNECT_LIMIT_MS, "Reaching the session bus", connecting).catch(ignore);
  return (bus && (await createStatusNotifier(bus, await content()).catch(ignore))) ?? unsupported("tray");
}

async function iconPixels(page: SystemPage, path: string): Promise<Uint8Array> {
  // The browser recognises all other formats by their content.
  const type = path.endsWith(".svg") ? "image/svg+xml" : "image/png";
  const address = `data:${type};base64,${await readFile(path, "base64")}`;
  return Uint8Array.from(await page.call("squarePixels", address, TRAY_ICON_SIDE));
}
