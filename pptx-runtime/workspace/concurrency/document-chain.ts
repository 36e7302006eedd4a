import { ended } from "../../../shared/index.ts";

/**
 * A chain of operations for each document: those of one document run one after another in call order, those of
 * different documents side by side. An operation that waits for a later one of its own document waits for itself.
 */
export class DocumentMutationCoordinator {
  readonly #tails = new Map<string, Promise<void>>();

  /** The operation never starts inside this call, and its failure reaches only its own caller. */
  run<T>(documentId: string, operation: () => T | Promise<T>): Promise<T> {
    const outcome = (this.#tails.get(documentId) ?? Promise.resolve()).then(operation);
    const tail = ended(outcome).then(() => {
      if (this.#tails.get(documentId) === tail) this.#tails.delete(documentId);
    });
    this.#tails.set(documentId, tail);
    return outcome;
  }
}
