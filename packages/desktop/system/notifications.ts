/** Shows notifications of the system. They have the browser's name and the host of the system page. */
import { type Unsupported, unsupported } from "../base/unsupported.ts";
import { ignore, within } from "../base/waiting.ts";
import type { SystemPage } from "./system-page.ts";

export interface NotificationOptions {
  readonly title: string;
  readonly body?: string;
  /** The icon as a PNG. */
  readonly icon?: Uint8Array;
  readonly silent?: boolean;
  readonly onClick?: () => void;
  readonly onClose?: () => void;
}

export interface ShownNotification {
  readonly ok: true;
  close(): void;
}

const SHOW_LIMIT_MS = 10_000;
let lastId = 0;

export async function showNotification(
  page: SystemPage,
  options: NotificationOptions,
): Promise<ShownNotification | Unsupported> {
  const { title, body = "", icon, silent = false, onClick, onClose } = options;
  const id = ++lastId;
  const close = () => void page.call("closeNotification", id).catch(ignore);
  const unsubscribe = page.on("signal", (signal) => {
    if (signal.kind !== "notification" || signal.id !== id) return;
    if (signal.event === "close") unsubscribe();
    (signal.event === "click" ? onClick : onClose)?.();
  });
  const picture = icon ? `data:image/png;base64,${Buffer.from(icon).toString("base64")}` : "";
  const shown = within(SHOW_LIMIT_MS, "Notifying", page.call("notify", id, title, { body, icon: picture, silent }));
  if (await shown.catch(ignore)) return { ok: true, close };
  unsubscribe();
  close();
  return unsupported("notifications");
}
