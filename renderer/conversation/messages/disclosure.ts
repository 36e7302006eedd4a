/**
 * Remembers what the person has opened or closed by hand. It is kept outside the rows, since those are unmounted when
 * they scroll out of sight.
 */
import { create } from "zustand";

/** An event on the window: the person has acted on something in the list, which must stop following its end. */
export const SUPPRESS_SCROLL_FOLLOW = "quorvel:suppress-scroll-follow";

export function suppressFollowing(): void {
  window.dispatchEvent(new Event(SUPPRESS_SCROLL_FOLLOW));
}

const useChosen = create<Readonly<Record<string, boolean>>>(() => ({}));

export const taskFoldKey = (messageId: string, taskId: string) => `${messageId}:task:${taskId}`;

export function disclose(...keys: readonly string[]): void {
  useChosen.setState(Object.fromEntries(keys.map((key) => [key, true])));
}

export function useDisclosure(key: string, openAtFirst: boolean): readonly [open: boolean, toggle: () => void] {
  const open = useChosen((chosen) => chosen[key]) ?? openAtFirst;
  function toggle() {
    suppressFollowing();
    useChosen.setState({ [key]: !open });
  }
  return [open, toggle];
}
