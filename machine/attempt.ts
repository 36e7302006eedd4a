/** The result of `step`, or undefined if it throws. This is for data that can be ignored if it is unreadable. */
export function attempt<T>(step: () => T): T | undefined {
  try {
    return step();
  } catch {
    return undefined;
  }
}
