/** Tokens that the backend and the office hosts exchange through a page, which can neither read nor forge them. */
export * from "./attestation.ts";
export * from "./save-receipt.ts";
export type { TokenCrypto } from "./seal.ts";
