import { MAX_TIMER_MS } from "../../../shared/index.ts";
import { type DocumentState, retainedBytes } from "../../persistence/index.ts";

interface Limits {
  readonly maxAiSnapshots: number;
  readonly aiSnapshotTtlMs: number;
}

interface AiSnapshot {
  readonly state: DocumentState;
  /**
   * When the snapshot expires, in milliseconds since the epoch. The timer isn't enough for this, since it stops while
   * the computer sleeps.
   */
  readonly expiresAt: number;
  /** Removes the snapshot even if nobody asks again, to free its memory. */
  readonly timer: NodeJS.Timeout;
}

/**
 * Keeps the states in which a document's latest runs and compound operations began, so that a person can go back to
 * them for a while.
 */
export class AiSnapshots {
  readonly #limits: Limits;
  readonly #snapshots = new Map<number, AiSnapshot>();
  #nextId = 1;

  constructor(limits: Limits) {
    this.#limits = limits;
  }

  register(state: DocumentState): number {
    const { maxAiSnapshots, aiSnapshotTtlMs } = this.#limits;
    const id = this.#nextId++;
    const timer = setTimeout(() => this.remove(id), Math.min(aiSnapshotTtlMs, MAX_TIMER_MS)).unref();
    this.#snapshots.set(id, { state, expiresAt: Date.now() + aiSnapshotTtlMs, timer });
    for (const surplus of this.ids().slice(0, -maxAiSnapshots)) this.remove(surplus);
    return id;
  }

  /** The ids of the snapshots, oldest first. */
  ids(): number[] {
    return [...this.#unexpired().keys()];
  }

  get(id: number): DocumentState | undefined {
    return this.#unexpired().get(id)?.state;
  }

  remove(id: number): void {
    clearTimeout(this.#snapshots.get(id)?.timer);
    this.#snapshots.delete(id);
  }

  clear(): void {
    for (const id of this.#snapshots.keys()) this.remove(id);
  }

  usage(): { aiSnapshotCount: number; aiSnapshotBytes: number } {
    const sizes = [...this.#unexpired().values()].map(({ state }) => retainedBytes(state));
    return { aiSnapshotCount: sizes.length, aiSnapshotBytes: sizes.reduce((sum, size) => sum + size, 0) };
  }

  #unexpired(): ReadonlyMap<number, AiSnapshot> {
    for (const [id, { expiresAt }] of this.#snapshots) if (expiresAt <= Date.now()) this.remove(id);
    return this.#snapshots;
  }
}
