/** Copies through the desktop if possible, because the browser refuses to copy for a page without focus. */
import { invokeDesktopChannel } from "./bridge.ts";

export async function writeClipboardText(text: string): Promise<boolean> {
  if (!text) return false;
  try {
    await invokeDesktopChannel("clipboard.writeText", { text }).catch(() => navigator.clipboard.writeText(text));
    return true;
  } catch {
    return false;
  }
}

export function readClipboardText(): Promise<string> {
  return invokeDesktopChannel("clipboard.readText")
    .then(({ text }) => text)
    .catch(() => navigator.clipboard.readText())
    .catch(() => "");
}
