/** Cutting, copying and pasting elements and slides, and pasting pictures and text from other programs. */
export { CLIPBOARD_ENTRIES, CLIPBOARD_GROUP, copy, cut, paste } from "./commands.ts";
export { followPastes, PasteOptions } from "./paste-options.tsx";
