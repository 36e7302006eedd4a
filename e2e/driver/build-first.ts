/** The tests of the whole program run what a person's start would build. */
export async function setup(): Promise<void> {
  await import("../../scripts/prepare.mjs");
}
