/** The page's only connection to the desktop. In an ordinary browser there is none. */
export { followOwnUse, keepDocumentFocus, returnFocusToDocument } from "./borrowed-keys.ts";
export { invokeDesktopChannel, isDesktopApp, resolveLocalFilePath, subscribeDesktopMessages } from "./bridge.ts";
export { openInBrowser } from "./browser-tab.ts";
export { readClipboardText, writeClipboardText } from "./clipboard.ts";
export { downloadInBrowser, saveToDownloads } from "./downloads.ts";
export { guardNativeSurfaces, NATIVE_SURFACE_SLOT, useIsSlotCovered } from "./surface-guard.ts";
