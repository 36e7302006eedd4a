/** The list's length keeps apart what is added within one millisecond. */
export function addedId(prefix: "added-shape-" | "added-chart-", addedBefore: number): string {
  return `${prefix}${Date.now().toString(36)}-${addedBefore + 1}`;
}
