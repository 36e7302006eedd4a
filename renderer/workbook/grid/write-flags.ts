/**
 * Distinguishes contents that are loaded from the file from the person's edits. Listeners to the grid's changes have to
 * check this.
 */
let depth = 0;

export function isWritingFile(): boolean {
  return depth > 0;
}

/** Runs `work` with the flag set. It must be synchronous, or other tasks would also run with the flag. */
export function whileWritingFile<Result>(work: () => Result): Result {
  depth++;
  try {
    return work();
  } finally {
    depth--;
  }
}
