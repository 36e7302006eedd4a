/**
 * Stores what a thread's agents know of the documents that they have worked on. The person may change these between two
 * answers, even after a restart or in another program, and an agent must not overwrite that from memory.
 */
import { z } from "zod";
import type { Thread } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { pathFrom } from "../files/index.ts";

/** An editor's record of what an agent knows. Only that editor can read it. */
export type Known = z.infer<typeof knownSchema>;
export const knownSchema = z.json();

interface Recalled {
  readonly known: Known;
  /**
   * Whether the record certainly belongs to this document. Otherwise, it belongs to one that may be the same under an
   * earlier name.
   */
  readonly isCertain: boolean;
}

export class DocumentMemory {
  readonly #backend: Backend;
  readonly #thread: Thread;
  readonly #kind: "pptx" | "xlsx";

  constructor(backend: Backend, thread: Thread, kind: "pptx" | "xlsx") {
    this.#backend = backend;
    this.#thread = thread;
    this.#kind = kind;
  }

  recall(path: string): Recalled | undefined {
    const ofKind = "SELECT known FROM known_documents WHERE thread_id = ? AND kind = ?";
    const of = (more: string, ...values: string[]) =>
      this.#backend.store.records<Known>(`${ofKind} ${more}`, this.#thread.id, this.#kind, ...values);
    const [own] = of("AND path = ?", this.#place(path));
    const [known = own] = own === undefined ? of("ORDER BY position DESC LIMIT 1") : [];
    return known === undefined ? undefined : { known, isCertain: own !== undefined };
  }

  remember(path: string, known: Known): void {
    this.#backend.store.run(
      "INSERT OR REPLACE INTO known_documents (thread_id, kind, path, known) VALUES (?, ?, ?, ?)",
      this.#thread.id,
      this.#kind,
      this.#place(path),
      JSON.stringify(known),
    );
  }

  /** Drops the record of an earlier document when a new one takes its path. */
  forget(path: string): void {
    const sql = "DELETE FROM known_documents WHERE thread_id = ? AND path = ?";
    this.#backend.store.run(sql, this.#thread.id, this.#place(path));
  }

  #place(path: string): string {
    return pathFrom(this.#thread.projectPath, path);
  }
}
