import type { DurabilityPort, NewRecoveryRecord, PersistedBlob } from "../../persistence/index.ts";

/** Sends recovery data to the store of the document that it belongs to. */
export class DocumentDurabilityRouter implements DurabilityPort {
  readonly #ports = new Map<string, DurabilityPort>();
  readonly #fallback: DurabilityPort | undefined;

  constructor(fallback?: DurabilityPort) {
    this.#fallback = fallback;
  }

  register(documentId: string, port: DurabilityPort): void {
    if (this.#ports.has(documentId)) throw new Error(`durability port already exists: ${documentId}`);
    this.#ports.set(documentId, port);
  }

  unregister(documentId: string): void {
    this.#ports.delete(documentId);
  }

  async persistBlobs(blobs: readonly PersistedBlob[], context?: { readonly documentId: string }): Promise<void> {
    return this.#portFor(context?.documentId).persistBlobs(blobs, context);
  }

  async appendRecord(record: NewRecoveryRecord): Promise<number> {
    return this.#portFor(record.documentId).appendRecord(record);
  }

  #portFor(documentId: unknown): DurabilityPort {
    const port = (typeof documentId === "string" ? this.#ports.get(documentId) : undefined) ?? this.#fallback;
    if (!port) throw new Error("No durability port is registered for the document");
    return port;
  }
}
