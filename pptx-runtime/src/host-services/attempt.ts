/** What `step` gives, or nothing when it throws: unreadable font and image data is never an error, only absent. */
export function attempt<T>(step: () => T): T | undefined {
  try {
    return step();
  } catch {
    return undefined;
  }
}
