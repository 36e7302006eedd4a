/** What has been opened or closed by hand. A row that scrolls out of sight is taken down, so this is kept outside it. */
import { create } from "zustand";

/** On the window: the person has acted on the list, which must now stay where it is. */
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
