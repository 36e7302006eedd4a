/** Something may lie over the page, such as another window's view, and has to make way for what floats. */
type OverlayGuard = (overlay: HTMLElement) => () => void;

let guard: OverlayGuard | undefined;

/** The guard hears of each pop-up, dialog and toast, and gives what to do when that has gone. */
export function setOverlayGuard(next: OverlayGuard): void {
  guard = next;
}

/** The `ref` of an element that floats. One with `data-ui-modal` has a scrim around it. */
export function guardOverlay(overlay: HTMLElement | null): (() => void) | undefined {
  return overlay ? guard?.(overlay) : undefined;
}
