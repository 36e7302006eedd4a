/** The face for programs without a window that hand a file to the system's program for it. Starts no browser. */
export { openPath } from "./system/opener.ts";
