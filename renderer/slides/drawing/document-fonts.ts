import { api } from "../editor/index.ts";
import { createFontSync } from "./font-sync.ts";

declare global {
  /** False while the document's fonts are being loaded. Tools that take pictures of the page wait for this. */
  var __wistrelDocFontsSynced: boolean | undefined;
}

const sync = createFontSync({
  list: () => api.privateFontFaces(),
  async load({ id, family, bold, italic }) {
    const bytes = await api.privateFontData(id);
    if (!bytes) return false;
    const descriptors = { weight: bold ? "700" : "400", style: italic ? "italic" : "normal" };
    document.fonts.add(await new FontFace(family, new Uint8Array(bytes), descriptors).load());
    return true;
  },
  // The browser doesn't announce a face that was made from bytes, since that is loaded at once.
  announce: () => document.fonts.dispatchEvent(new Event("loadingdone")),
});

let running = 0;

/** Loads the faces that text was measured with but that the page cannot find by name: embedded and packaged ones. */
export async function syncDocumentFonts(): Promise<void> {
  running++;
  globalThis.__wistrelDocFontsSynced = false;
  await sync();
  globalThis.__wistrelDocFontsSynced = --running === 0;
}
