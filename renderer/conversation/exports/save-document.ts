import type { DesktopPayload } from "../../../shared/desktop/index.ts";
import { downloadInBrowser, invokeDesktopChannel, isDesktopApp } from "../desktop/index.ts";

export type SavedDocument = DesktopPayload<"document.save">;
export type DocumentFormat = SavedDocument["format"];

const MEDIA_TYPES: Partial<Record<DocumentFormat, string>> = { html: "text/html", md: "text/markdown" };

/** Only the desktop prints, and asks where to save. A browser puts texts among its downloads. */
export function canSave(format: DocumentFormat): boolean {
  return isDesktopApp() || MEDIA_TYPES[format] !== undefined;
}

/** False when the person cancelled. */
export async function saveDocument(file: SavedDocument): Promise<boolean> {
  if (isDesktopApp()) return !(await invokeDesktopChannel("document.save", file)).cancelled;
  const content = new Blob([file.content], { type: `${MEDIA_TYPES[file.format]};charset=utf-8` });
  downloadInBrowser(`${file.name}.${file.format}`, content);
  return true;
}
