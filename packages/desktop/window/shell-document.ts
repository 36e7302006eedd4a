/** The address and the HTML of a window's own document, the shell. */
import { randomUUID } from "node:crypto";
import { callText } from "../base/script-text.ts";
import type { HeaderList } from "../browser/paused-request.ts";
import { createFolderViews } from "../dialogs/folder-view.page.ts";
import { FORM_STYLES } from "../dialogs/form-styles.ts";
import { createForms } from "../dialogs/forms.page.ts";
import { createSystemPicker } from "../dialogs/system-picker.page.ts";
import { suppressBrowserHabits } from "../page/browser-habits.page.ts";
import { shapeView } from "./cutouts.page.ts";
import { startShell } from "./shell.page.ts";

/** The origin of shells. Plain http counts as secure on this host, and can embed pages of both schemes. */
const SHELL_ORIGIN = "http://shell.localhost";
/**
 * The port of shells. The browser blocks all real requests to this port, so no server can provide a page with the
 * shell's origin, which has the permissions and all views.
 */
const SHELL_PORT = "1";

export function newShellUrl(firstPartyWith: string | undefined): URL {
  const url = new URL(`/${randomUUID()}`, firstPartyWith ?? SHELL_ORIGIN);
  url.port = SHELL_PORT;
  return url;
}

const STYLES = `html, body, main { position: fixed; inset: 0; margin: 0; overflow: clip; } ${FORM_STYLES}`;

function literal(text: string): string {
  return JSON.stringify(text).replaceAll("<", "\\u003c");
}

function startText(title: string, backgroundColor: string): string {
  return `
document.title = ${literal(title)};
document.documentElement.style.backgroundColor = ${literal(backgroundColor)};
globalThis.shell = ${callText(startShell, suppressBrowserHabits, createForms, createFolderViews, createSystemPicker, shapeView)};
`;
}

/** Turns the empty document of a window that the browser has opened itself into a shell. */
export function shellScript(title: string, backgroundColor: string): string {
  return `document.head.appendChild(document.createElement("style")).textContent = ${literal(STYLES)};
${startText(title, backgroundColor)}`;
}

export function shellDocument(
  title: string,
  backgroundColor: string,
  icon?: Uint8Array,
): { headers: HeaderList; body: Uint8Array } {
  const nonce = randomUUID();
  const iconUrl = icon ? `data:image/png;base64,${Buffer.from(icon).toString("base64")}` : "data:,";
  // The icon is shown until the window's page covers it.
  const picture = icon ? `html { background: url("${iconUrl}") center / 96px no-repeat; }` : "";
  const html = `<!doctype html><meta charset="utf-8"><link rel="icon" href="${iconUrl}">
<style>${STYLES} ${picture}</style>
<body><script nonce="${nonce}">${startText(title, backgroundColor)}</script>`;
  const headers: HeaderList = [
    ["Content-Type", "text/html"],
    ["Content-Security-Policy", `script-src 'nonce-${nonce}'; frame-ancestors 'none'`],
    ["Cache-Control", "no-store"],
    // This gives the shell its own process, even if there is a page of the same site, so that it survives that page's
    // crash.
    ["Origin-Agent-Cluster", "?1"],
  ];
  return { headers, body: Buffer.from(html) };
}
