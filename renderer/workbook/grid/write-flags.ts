/**
 * What the loader writes into the grid comes from the file, and is no edit. Whoever listens to the grid's changes asks
 * here before taking one for an edit of the user's.
 */
let depth = 0;

export function isWritingFile(): boolean {
  return depth > 0;
}

/** The work may not wait: another task would run under its flag. */
export function whileWritingFile<Result>(work: () => Result): Result {
  depth++;
  try {
    return work();
  } finally {
    depth--;
  }
}
