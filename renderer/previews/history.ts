/** The history of one tab, in which links have opened other files. */
export interface History<Target> {
  readonly back: readonly Target[];
  readonly current: Target;
  readonly forward: readonly Target[];
}

export function visit<Target>({ back, current }: History<Target>, target: Target): History<Target> {
  return { back: [current, ...back], current: target, forward: [] };
}

export function stepBack<Target>({ back: [target, ...back], current, forward }: History<Target>) {
  return target === undefined ? undefined : { back, current: target, forward: [current, ...forward] };
}

export function stepForward<Target>({ back, current, forward: [target, ...forward] }: History<Target>) {
  return target === undefined ? undefined : { back: [current, ...back], current: target, forward };
}
