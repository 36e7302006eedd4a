/**
 * The contract between a workbook's view and the main process: the page's bridge, and the messages with their schemas.
 */
export * from "./agents.ts";
export * from "./channels.ts";
export { type Packed, pack, unpack } from "./packed.ts";
export * from "./pictures-and-pdf.ts";
export * from "./recovery-prompt.ts";
export * from "./resident-close.ts";
export * from "./workbook-bridge.ts";
