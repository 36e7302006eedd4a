/** What the backend and the office hosts prove to each other through a page that can neither read nor forge it. */
export * from "./attestation.ts";
export * from "./save-receipt.ts";
export { MAX_TOKEN_LENGTH, type TokenCrypto } from "./seal.ts";
