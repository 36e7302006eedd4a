import type { DesktopPayload } from "../../../../shared/desktop/index.ts";
import { invokeDesktopChannel, isDesktopApp } from "../../desktop/index.ts";

export type SavedDocument = DesktopPayload<"document.save">;
export type DocumentFormat = SavedDocument["format"];

const MEDIA_TYPES: Partial<Record<DocumentFormat, string>> = { html: "text/html", md: "text/markdown" };

/** By then the browser has read it. */
const DOWNLOAD_MS = 60_000;

/** Only the desktop prints, and asks where to save. A browser puts texts among its downloads. */
export function canSave(format: DocumentFormat): boolean {
  return isDesktopApp() || MEDIA_TYPES[format] !== undefined;
}

/** False when the person cancelled. */
export async function saveDocument(file: SavedDocument): Promise<boolean> {
  if (isDesktopApp()) return !(await invokeDesktopChannel("document.save", file)).cancelled;
  const url = URL.createObjectURL(new Blob([file.content], { type: `${MEDIA_TYPES[file.format]};charset=utf-8` }));
  const link = document.createElement("a");
  Object.assign(link, { href: url, download: `${file.name}.${file.format}` }).click();
  setTimeout(() => URL.revokeObjectURL(url), DOWNLOAD_MS);
  return true;
}
