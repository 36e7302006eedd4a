/** Builds the program before its tests, as its normal start does. */
export async function setup(): Promise<void> {
  await import("../../scripts/prepare.mjs");
}
