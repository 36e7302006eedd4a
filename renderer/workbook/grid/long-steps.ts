/** Steps of the history that are too long to be taken at one go. */
import type { IMutationInfo } from "@univerjs/core";
import type { GridRuntime } from "./runtime.ts";
import { runMutation } from "./whole-cells.ts";

let taken = 0;

/** Whether the grid is in the middle of such a step, and the page may draw meanwhile. */
export function isInLongStep(): boolean {
  return taken > 0;
}

/** Yields how much is done, from 0 to 1. */
export function* takeLongStep(
  runtime: GridRuntime,
  mutations: readonly IMutationInfo[],
): Generator<number, boolean, undefined> {
  taken++;
  try {
    for (const [at, mutation] of mutations.entries()) {
      if (!runMutation(runtime, mutation)) return false;
      yield at / mutations.length;
    }
    return true;
  } finally {
    taken--;
  }
}
