/**
 * Transfers data that is too large for a message. Uploads are stored on disk under a token, with which one consumer in
 * the main process can read them. Each error's message is its code.
 */
import { randomUUID } from "node:crypto";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import type { BridgePort } from "@quorvel/desktop";
import {
  type DocumentVersion,
  type EgressKind,
  type IngressKind,
  MAX_EGRESS_BYTES,
  MAX_RESOURCE_BYTES,
  type ResourceStreamManifest,
} from "../../../../pptx-runtime/contract/index.ts";
import { errorMessage } from "../../../../shared/index.ts";
import { randomToken } from "../random-token.ts";
import { assertRoom, isCountUpTo, prepareDirectory, type Volume, validManifest } from "./admission.ts";
import { ResourceEgressJob } from "./egress.ts";
import { receive, spool } from "./ingress.ts";
import {
  inTurn,
  isSameOwner,
  type ResourceIngressJob,
  type ResourceStreamLease,
  type ResourceStreamOwner,
  refuse,
} from "./jobs.ts";

const JOB_TTL_MS = 15 * 60_000;
const SWEEP_PERIOD_MS = 60_000;
const MAX_EGRESS_STREAMS = 8;

interface BrokerOptions {
  readonly spoolRoot: string;
  readonly now?: () => number;
  readonly measureVolume?: (path: string) => Promise<Volume>;
}

export class PptxResourceStreamBroker {
  readonly #options: BrokerOptions;
  readonly #now: () => number;
  readonly #ingress = new Map<string, ResourceIngressJob>();
  readonly #egress = new Map<string, ResourceEgressJob>();
  readonly #removals = new Set<Promise<void>>();
  readonly #sweepTimer = setInterval(() => void this.sweep(), SWEEP_PERIOD_MS).unref();

  constructor(options: BrokerOptions) {
    this.#options = options;
    this.#now = options.now ?? Date.now;
  }

  async open(owner: ResourceStreamOwner, manifest: ResourceStreamManifest, port: BridgePort): Promise<string> {
    if (!validManifest(manifest)) throw new Error("RESOURCE_STREAM_MANIFEST_INVALID");
    const job = await this.#admit({ owner, manifest, port, state: "receiving" });
    receive(job, port, (code) => void this.#end(job, code));
    return job.token;
  }

  /** Stores data of the main process as an upload, and returns its token. */
  async admitBytes(owner: ResourceStreamOwner, kind: IngressKind, bytes: Uint8Array): Promise<string> {
    if (!isCountUpTo(bytes.length, MAX_RESOURCE_BYTES)) throw new Error("RESOURCE_STREAM_RESOURCE_INVALID");
    const manifest = { kind, resourceCount: 1, declaredBytes: bytes.length };
    const job = await this.#admit({ owner, manifest, state: "admitting" }, (job) => spool(job, bytes));
    job.state = "ready";
    return job.token;
  }

  commitIngress(token: string, owner: ResourceStreamOwner, hashes: readonly string[]): string {
    const received = this.#readyJob(token, owner)?.resources.map(({ hash }) => hash);
    if (!isDeepStrictEqual(received, hashes)) throw new Error("RESOURCE_STREAM_COMMIT_INVALID");
    return token;
  }

  acquire(token: string, owner: ResourceStreamOwner, kind: IngressKind): ResourceStreamLease {
    const job = this.#readyJob(token, owner);
    if (job?.manifest.kind !== kind) throw new Error("RESOURCE_STREAM_GRANT_INVALID");
    job.state = "leased";
    return {
      token,
      kind,
      paths: job.resources.map(({ path }) => path),
      sizes: job.resources.map(({ size }) => size),
      hashes: job.resources.map(({ hash }) => hash),
      release: () => this.#end(job),
    };
  }

  async abortIngress(token: string, owner: ResourceStreamOwner): Promise<void> {
    const job = this.#ingress.get(token);
    if (!job || !isSameOwner(job.owner, owner)) throw new Error("RESOURCE_STREAM_ABORT_INVALID");
    await this.#end(job, "RESOURCE_STREAM_ABORTED");
  }

  async streamEgress(
    owner: ResourceStreamOwner,
    kind: EgressKind,
    bytes: Uint8Array,
    port: BridgePort,
    version?: DocumentVersion,
  ): Promise<void> {
    if (!isCountUpTo(bytes.length, MAX_EGRESS_BYTES)) throw new Error("RESOURCE_EGRESS_MANIFEST_INVALID");
    if (kind === "full-state" && !version) throw new Error("RESOURCE_EGRESS_FULL_STATE_INVALID");
    const open = [...this.#egress.values()];
    if (open.some((job) => job.owner.webContentsId === owner.webContentsId))
      throw new Error("RESOURCE_EGRESS_VIEW_BUSY");
    if (open.length >= MAX_EGRESS_STREAMS) throw new Error("RESOURCE_EGRESS_PROFILE_BUSY");

    const job = new ResourceEgressJob(owner, port);
    this.#egress.set(job.token, job);
    try {
      await job.stream(bytes, { kind, ...version });
    } catch (error) {
      job.abort(errorMessage(error) || "RESOURCE_EGRESS_FAILED");
      throw error;
    } finally {
      this.#egress.delete(job.token);
    }
  }

  ackEgress(webContentsId: number, token: string, sequence: number): void {
    const job = this.#egress.get(token);
    const isAccepted = job?.owner.webContentsId === webContentsId && job.acknowledge(sequence);
    if (!isAccepted) throw new Error("RESOURCE_EGRESS_ACK_INVALID");
  }

  revokeView(webContentsId: number, viewToken?: string): Promise<void> {
    const isOfView = ({ owner }: { owner: ResourceStreamOwner }) =>
      owner.webContentsId === webContentsId && (viewToken === undefined || owner.viewToken === viewToken);
    for (const job of this.#egress.values()) if (isOfView(job)) job.abort("RESOURCE_EGRESS_VIEW_REVOKED");
    return this.#endAll(isOfView, "RESOURCE_STREAM_VIEW_REVOKED");
  }

  sweep(): Promise<void> {
    return this.#endAll(({ expiresAt }) => expiresAt <= this.#now(), "RESOURCE_STREAM_EXPIRED");
  }

  dispose(): Promise<void> {
    clearInterval(this.#sweepTimer);
    for (const job of this.#egress.values()) job.abort("RESOURCE_EGRESS_DISPOSED");
    return this.#endAll(() => true, "RESOURCE_STREAM_DISPOSED");
  }

  /**
   * Admits an upload. The job is registered before the first await, so that the next admission takes it into account.
   */
  async #admit(
    asked: Pick<ResourceIngressJob, "owner" | "manifest" | "port" | "state">,
    fill?: (job: ResourceIngressJob) => Promise<void>,
  ): Promise<ResourceIngressJob> {
    const { spoolRoot, measureVolume } = this.#options;
    const job: ResourceIngressJob = {
      ...asked,
      token: randomToken("stream", 32),
      directory: join(spoolRoot, `ingress-${randomUUID()}`),
      expiresAt: this.#now() + JOB_TTL_MS,
      resources: [],
      totalWritten: 0,
      chain: Promise.resolve(),
    };
    assertRoom([...this.#ingress.values()], job);
    this.#ingress.set(job.token, job);
    try {
      await inTurn(job, () => prepareDirectory(spoolRoot, job, measureVolume).then(() => fill?.(job)));
    } catch (error) {
      await this.#end(job);
      throw error;
    }
    if (job.state === "ended") throw new Error("RESOURCE_STREAM_ABORTED");
    return job;
  }

  #readyJob(token: string, owner: ResourceStreamOwner): ResourceIngressJob | undefined {
    const job = this.#ingress.get(token);
    return job?.state === "ready" && job.expiresAt > this.#now() && isSameOwner(job.owner, owner) ? job : undefined;
  }

  async #endAll(isChosen: (job: ResourceIngressJob) => boolean, code: string): Promise<void> {
    for (const job of this.#ingress.values()) if (isChosen(job)) void this.#end(job, code);
    await Promise.all(this.#removals);
  }

  /**
   * Ends a job. Its files are deleted when the running write has finished. A file that can't be deleted does no harm.
   */
  async #end(job: ResourceIngressJob, code?: string): Promise<void> {
    if (!this.#ingress.delete(job.token)) return;
    job.state = "ended";
    if (code !== undefined) refuse(job.port, code);
    const removal = inTurn(job, async () => {
      await job.active?.file.close().catch(() => {});
      await rm(job.directory, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
    });
    this.#removals.add(removal);
    await removal;
    this.#removals.delete(removal);
  }
}
