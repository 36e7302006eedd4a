import { toast } from "../../ui-kit/index.ts";
import { writeClipboardText } from "../desktop/index.ts";
import { t } from "./texts.ts";

export async function copyShareLink(url: string): Promise<void> {
  if (await writeClipboardText(url)) toast(t.copied(), { tone: "success" });
}

/** In the system's browser, where others will see it too. The page that opens learns nothing of this one. */
export function openShareLink(url: string): void {
  window.open(url, "_blank", "noopener,noreferrer");
}
