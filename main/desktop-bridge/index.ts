/** What pages may ask of the desktop, and who may ask it. */
export { registerIpcHandlers } from "./router.ts";
