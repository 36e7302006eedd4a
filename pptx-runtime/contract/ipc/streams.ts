/**
 * The records on a resource port. Bytes are sent in pieces that are acknowledged, and each resource has its SHA-256.
 */
import { MIB } from "../../../shared/index.ts";
import type { INGRESS_KINDS } from "./internal-bridge.ts";

export const MAX_CHUNK_BYTES = 4 * MIB;
/** The size limit of a picture, and of anything that a page uploads. */
export const MAX_RESOURCE_BYTES = 64 * MIB;
/** The size limit of a whole upload. */
export const MAX_JOB_BYTES = 2048 * MIB;
export const MAX_EGRESS_BYTES = 32 * MIB;

export type IngressKind = (typeof INGRESS_KINDS)[number];
export type EgressKind = "render-slides" | "full-state";

export interface ResourceStreamManifest {
  readonly kind: IngressKind;
  readonly resourceCount: number;
  readonly declaredBytes: number;
}

/** An error that ends a stream. The port is closed afterwards. */
export interface StreamError {
  readonly type: "error";
  readonly code: string;
}

export type IngressRequest =
  | { readonly type: "resource-start"; readonly index: number; readonly byteLength: number }
  | { readonly type: "chunk"; readonly index: number; readonly sequence: number; readonly bytes: Uint8Array }
  | { readonly type: "resource-end"; readonly index: number; readonly sha256: string }
  | { readonly type: "complete" | "abort" };

export type IngressAnswer =
  | { readonly type: "ready"; readonly token: string; maxChunkBytes: number; maxUnackedChunks: number }
  | { readonly type: "resource-ready"; readonly index: number }
  | { readonly type: "ack"; readonly index: number; readonly sequence: number }
  | { readonly type: "resource-complete"; readonly index: number; readonly hash: string }
  | { readonly type: "complete"; readonly token: string; readonly hashes: readonly string[] }
  | StreamError;
