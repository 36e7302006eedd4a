/** What `step` gives, or nothing when it throws: for data that counts as absent when it is unreadable. */
export function attempt<T>(step: () => T): T | undefined {
  try {
    return step();
  } catch {
    return undefined;
  }
}
