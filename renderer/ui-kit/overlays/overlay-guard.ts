/**
 * Called for each pop-up, dialog and toast. Other views may lie over the page, and have to leave space for it. Returns
 * a function that is called when it has closed.
 */
type OverlayGuard = (overlay: HTMLElement) => () => void;

let guard: OverlayGuard | undefined;

/** Sets the function that is called for each pop-up, dialog and toast. */
export function setOverlayGuard(next: OverlayGuard): void {
  guard = next;
}

/** The `ref` of a pop-up, dialog or toast. `data-ui-modal` marks those that dim the page. */
export function guardOverlay(overlay: HTMLElement | null): (() => void) | undefined {
  return overlay ? guard?.(overlay) : undefined;
}
