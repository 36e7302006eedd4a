/**
 * What the loader writes into the grid comes from the file, and is no edit. Whoever listens to the grid's changes asks
 * here before taking one for an edit of the user's.
 */
const raised = { file: 0, layout: 0 };

type WriteFlag = keyof typeof raised;

export function isWritingFile(): boolean {
  return raised.file > 0;
}

/** Heights, hidden rows and the like of the file are being applied. */
export function isWritingLayout(): boolean {
  return raised.layout > 0;
}

/** The work may not wait: another task would run under its flag. */
export function withWriteFlags<Result>(flags: readonly WriteFlag[], work: () => Result): Result {
  for (const flag of flags) raised[flag]++;
  try {
    return work();
  } finally {
    for (const flag of flags) raised[flag]--;
  }
}
