import { toast } from "../../ui-kit/index.ts";
import { openInBrowser, writeClipboardText } from "../desktop/index.ts";
import { t } from "./texts.ts";

export async function copyShareLink(url: string): Promise<void> {
  if (await writeClipboardText(url)) toast(t.copied(), { tone: "success" });
}

/** Opens a share in the system's browser, where it looks as it does for others. */
export function openShareLink(url: string): void {
  if (!openInBrowser(url)) toast(t.tabBlocked(), { tone: "error" });
}
