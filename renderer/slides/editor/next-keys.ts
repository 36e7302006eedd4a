/**
 * The commands under way that decide what the next keys are meant for. The field for early typing keeps the keys until
 * these commands have ended.
 */
import { createStore } from "zustand";

/** The target of a command: a selection on the slide, or another text. */
type Destination = "slide" | "text";

export const awaitedCommands = createStore<readonly { readonly next: Destination }[]>(() => []);

export function isCommandAwaited(): boolean {
  return awaitedCommands.getState().length > 0;
}

/** Runs a command that decides what is selected or typed in. Keys that are pressed meanwhile are meant for that. */
export async function holdingKeys<Result>(
  command: () => Promise<Result>,
  next: Destination = "slide",
): Promise<Result> {
  const awaited = { next };
  awaitedCommands.setState((all) => [...all, awaited], true);
  try {
    return await command();
  } finally {
    awaitedCommands.setState((all) => all.filter((one) => one !== awaited), true);
  }
}
