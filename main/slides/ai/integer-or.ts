/** For a count or an offset that a page may have left out, or got wrong. */
export function integerOr(value: unknown, fallback: number): number {
  return typeof value === "number" && Number.isSafeInteger(value) ? value : fallback;
}
