import { create } from "zustand";
import type { Command, IconName } from "../../renderer/ui-kit/index.ts";

const initial = {
  /** The actions in order. The status bar shows the latest one, and the test reads all of them. */
  done: [] as readonly string[],
  on: [] as readonly string[],
  font: "Arial",
  size: "18",
  color: "#C00000",
  style: "0",
};

export type State = typeof initial;
export const useSpecimen = create(() => initial);

export function note(what: string, change: Partial<State> = {}): void {
  useSpecimen.setState((state) => ({ ...change, done: [...state.done, what] }));
}

export function action(icon: IconName, label: string, more: Partial<Command<State>> = {}): Command<State> {
  return { id: icon, icon, label, run: () => note(icon), ...more };
}

export function toggle(icon: IconName, label: string, keys?: string[]): Command<State> {
  return action(icon, label, {
    keys,
    checked: ({ on }) => on.includes(icon),
    run: ({ on }) => note(icon, { on: on.includes(icon) ? on.filter((id) => id !== icon) : [...on, icon] }),
  });
}
