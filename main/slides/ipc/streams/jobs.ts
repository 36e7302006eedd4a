/** The broker's records of uploads. */
import type { Hash } from "node:crypto";
import type { FileHandle } from "node:fs/promises";
import type { BridgePort } from "@quorvel/desktop";
import type { IngressKind, ResourceStreamManifest, StreamError } from "../../../../pptx-runtime/contract/index.ts";

export interface ResourceStreamOwner {
  readonly webContentsId: number;
  readonly viewToken: string;
  /** The id of the view's document. */
  readonly workspaceId: string;
}

/** A finished upload, with its lists in the order of the resources. */
export interface ResourceStreamLease {
  readonly token: string;
  readonly kind: IngressKind;
  readonly paths: readonly string[];
  readonly sizes: readonly number[];
  readonly hashes: readonly string[];
  /** Deletes the files. */
  release(): Promise<void>;
}

interface ActiveResource {
  readonly path: string;
  readonly file: FileHandle;
  readonly digest: Hash;
  readonly declaredBytes: number;
  writtenBytes: number;
  nextSequence: number;
}

export interface ResourceIngressJob {
  readonly token: string;
  readonly owner: ResourceStreamOwner;
  readonly manifest: ResourceStreamManifest;
  readonly expiresAt: number;
  /** The port from which the data comes. Absent for data of the main process itself. */
  readonly port?: BridgePort;
  readonly resources: { readonly path: string; readonly size: number; readonly hash: string }[];
  /** The directory for the files. It is created when the job is admitted, and then counts towards the limits. */
  readonly directory: string;
  state: "receiving" | "admitting" | "ready" | "leased" | "ended";
  totalWritten: number;
  active?: ActiveResource;
  /** The operations on the job's files, which run one after another. Never rejects. */
  chain: Promise<unknown>;
}

export function inTurn<Result>(job: ResourceIngressJob, step: () => Promise<Result>): Promise<Result> {
  const result = job.chain.then(step);
  job.chain = result.catch(() => {});
  return result;
}

export function isSameOwner(one: ResourceStreamOwner, other: ResourceStreamOwner): boolean {
  const isSameView = one.webContentsId === other.webContentsId && one.viewToken === other.viewToken;
  return isSameView && one.workspaceId === other.workspaceId;
}

export function refuse(port: BridgePort | undefined, code: string): void {
  port?.postMessage({ type: "error", code } satisfies StreamError);
  port?.close();
}
