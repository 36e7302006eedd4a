/**
 * Computes the expected state of an open file only from the receipts that its actors received. The content is the list
 * of its pages' edges, and a version is identified by this list.
 */

export type Edges = readonly number[];

type Change =
  | { readonly kind: "edit"; readonly apply: (edges: Edges) => Edges; readonly inRun: boolean }
  | { readonly kind: "undo" | "redo" | "cancel-run" | "commit-run" };

const MAX_HISTORY = 50;

export class DocumentModel {
  readonly undoStack: Edges[] = [];
  readonly redoStack: Edges[] = [];
  /** How it was closed, if that took a decision. */
  decision: "save" | "discard" | undefined;
  /** The versions by their revisions. */
  readonly #versions: Edges[] = [];
  #pending: { readonly revision: number; readonly change: Change }[] = [];
  #runStart: Edges | undefined;
  #savedRevision = 0;

  get revision(): number {
    return this.#versions.length - 1;
  }

  get current(): Edges {
    return this.#at(this.revision);
  }

  get onDisk(): Edges {
    return this.decision === "save" ? this.current : this.#at(this.#savedRevision);
  }

  /**
   * Notes a receipt. They arrive in any order. A run's commit doesn't create a revision: it belongs to the one that it
   * names. The same is true for a run's cancel, if the run hasn't changed anything since a person's edit.
   */
  note(revision: number, change: Change): void {
    const isEnd = change.kind === "commit-run" || change.kind === "cancel-run";
    this.#pending.push({ revision: isEnd ? revision + 0.5 : revision, change });
  }

  noteSave(sourceRevision: number): void {
    this.#savedRevision = Math.max(this.#savedRevision, sourceRevision);
  }

  /** Checks the revisions when no work is in progress. Throws an error if one was assigned twice or is missing. */
  catchUp(contentAtOpen: Edges): void {
    if (this.#versions.length === 0) this.#versions.push(contentAtOpen);
    for (const { revision, change } of this.#pending.sort((a, b) => a.revision - b.revision)) {
      const next = this.#apply(change);
      if (next) this.#versions.push(next);
      if (Math.floor(revision) !== this.revision)
        throw new Error(`${change.kind} ${revision} follows ${this.revision}`);
    }
    this.#pending = [];
  }

  #apply(change: Change): Edges | undefined {
    const { current, undoStack, redoStack } = this;
    const runStart = this.#runStart;
    this.#runStart = undefined;
    switch (change.kind) {
      case "edit":
        if (change.inRun) this.#runStart = runStart ?? current;
        else {
          if (runStart) this.#recordStep(runStart);
          this.#recordStep(current);
        }
        return change.apply(current);
      case "commit-run":
        if (runStart) this.#recordStep(runStart);
        return undefined;
      case "cancel-run":
        return runStart;
      case "undo":
        redoStack.push(current);
        return undoStack.pop();
      case "redo":
        undoStack.push(current);
        return redoStack.pop();
    }
  }

  #recordStep(earlier: Edges): void {
    this.undoStack.push(earlier);
    if (this.undoStack.length > MAX_HISTORY) this.undoStack.shift();
    this.redoStack.length = 0;
  }

  #at(revision: number): Edges {
    const edges = this.#versions[revision];
    if (!edges) throw new Error(`There is no revision ${revision}`);
    return edges;
  }
}
