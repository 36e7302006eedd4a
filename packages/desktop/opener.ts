/**
 * The exports for programs without a window that check files or open them with other programs. They don't start a
 * browser.
 */
export { listDrives } from "./system/file-checks.ts";
export { openPath } from "./system/opener.ts";
