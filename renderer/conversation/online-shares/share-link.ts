import { toast } from "../../ui-kit/index.ts";
import { openInBrowser, writeClipboardText } from "../desktop/index.ts";
import { t } from "./texts.ts";

export async function copyShareLink(url: string): Promise<void> {
  if (await writeClipboardText(url)) toast(t.copied(), { tone: "success" });
}

/** In the system's browser, where others will see it too. */
export function openShareLink(url: string): void {
  if (!openInBrowser(url)) toast(t.tabBlocked(), { tone: "error" });
}
