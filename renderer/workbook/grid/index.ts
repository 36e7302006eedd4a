/** The grid of the page: the framework's instance, its facade, and who holds it. */
export { type ClipboardCommand, runSheetClipboardCommand } from "./clipboard-commands.ts";
export { fileFontFamily, gridFontFamily } from "./fonts/families.ts";
export { keepTyping, untilTyped } from "./keep-typing.ts";
export { createLeaseRecord, type InstallPermit, type LeaseRecord, type ResidencyClaim } from "./lease-record.ts";
export { type LineOutline, outlineOf, withOutline } from "./line-outline.ts";
export { targetOf } from "./mutations.ts";
export type { GridRuntime } from "./runtime.ts";
export { paintOverSheet } from "./sheet-overlay.ts";
export { isWritingFile, isWritingLayout, withWriteFlags } from "./write-flags.ts";
