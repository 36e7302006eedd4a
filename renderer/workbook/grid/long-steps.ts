/** Runs long undo steps in slices. */
import type { IMutationInfo } from "@univerjs/core";
import type { GridRuntime } from "./runtime.ts";
import { runMutation } from "./whole-cells.ts";

let running = 0;

/** Whether a long undo step is running. The page may draw between its slices. */
export function isInLongStep(): boolean {
  return running > 0;
}

/** Runs the mutations of a long step, and yields the progress from 0 to 1. */
export function* runLongStep(
  runtime: GridRuntime,
  mutations: readonly IMutationInfo[],
): Generator<number, boolean, undefined> {
  running++;
  try {
    for (const [at, mutation] of mutations.entries()) {
      if (!runMutation(runtime, mutation)) return false;
      yield at / mutations.length;
    }
    return true;
  } finally {
    running--;
  }
}
