/**
 * Keeps the page's pop-ups visible above editors, which the desktop lays over the page. The shape of each pop-up is cut
 * out of the editor's view, and a modal one also dims it. If a pop-up covers an editor's slot completely, the view is
 * hidden.
 */
import { create } from "zustand";
import type { DesktopGlobals } from "../../../shared/desktop/index.ts";
import { AsyncMutex, ended } from "../../../shared/index.ts";
import type { SurfaceCutout } from "../../../shared/surfaces/index.ts";
import { followBorrowedKeys } from "./borrowed-keys.ts";

/** The attribute of an element over which the desktop lays a view. */
export const NATIVE_SURFACE_SLOT = "data-native-surface-slot";

/** Keeps requests in order, so that the release of a pop-up can't arrive before its registration. */
const requests = new AsyncMutex();

const useHolds = create(() => 0);

/** Whether a pop-up covers a slot. This is for views that the page hides by itself. */
export function useIsSlotCovered(): boolean {
  return useHolds((count) => count > 0);
}

/** What a pop-up covers of the slots: nothing, a part, or a whole slot. */
function coverOf(popup: HTMLElement): SurfaceCutout | "whole" | undefined {
  const own = popup.getBoundingClientRect();
  const style = getComputedStyle(popup);
  const { x, y, width, height } = own;
  const cutout = { x, y, width, height, radius: Number.parseFloat(style.borderTopLeftRadius), shadow: style.boxShadow };
  const slots = [...document.querySelectorAll(`[${NATIVE_SURFACE_SLOT}]`)].map((slot) => slot.getBoundingClientRect());
  const isTouched = slots.some(
    (slot) =>
      Math.min(own.right, slot.right) > Math.max(own.left, slot.left) &&
      Math.min(own.bottom, slot.bottom) > Math.max(own.top, slot.top),
  );
  if (popup.hasAttribute("data-ui-modal") && slots.length > 0)
    return { ...cutout, veil: style.getPropertyValue("--ui-scrim") };
  if (!isTouched || popup.hasAttribute("data-ending-style")) return undefined;
  const isWhole = ({ left, top, right, bottom }: DOMRect) =>
    own.left <= left && own.top <= top && own.right >= right && own.bottom >= bottom;
  if (slots.some(isWhole)) return "whole";
  return cutout;
}

/**
 * Imitates a click beside the pop-up, so that it closes. The page doesn't see clicks on a view, but only that its
 * window loses the focus.
 */
function pressOutside(): void {
  if (!document.querySelector(`[${NATIVE_SURFACE_SLOT}]`)) return;
  for (const type of ["pointerdown", "mousedown", "click"]) {
    document.body.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerType: "mouse" }));
  }
}

/** Watches an overlay until the returned function is called. */
export function guardNativeSurfaces(overlay: HTMLElement): () => void {
  const { pptxSurface, xlsxSurface } = globalThis as DesktopGlobals;
  if (!pptxSurface) return () => {};
  const editors = [
    ...(pptxSurface.mode === "native-view" ? [pptxSurface] : []),
    ...(xlsxSurface?.mode === "embedded" ? [xlsxSurface] : []),
  ];
  const popup = overlay.querySelector<HTMLElement>("[data-ui-popup], [role=tooltip]") ?? overlay;
  // Tooltips don't count as covering a slot, or a web page would disappear whenever the pointer rests on a button near
  // it.
  const isInPassing = popup.role === "tooltip";
  const overlayToken = crypto.randomUUID();
  let held = "";
  function hold(cover: ReturnType<typeof coverOf>) {
    const wanted = cover ? JSON.stringify(cover) : "";
    if (wanted === held) return;
    if (!isInPassing) useHolds.setState((count) => count + Number(wanted !== "") - Number(held !== ""));
    held = wanted;
    const request = cover
      ? ({
          kind: "acquire-overlay",
          overlayToken,
          overlayKind: "popup",
          ...(cover !== "whole" && { cutout: cover }),
        } as const)
      : ({ kind: "release-overlay", overlayToken } as const);
    for (const editor of editors) void ended(requests.run<unknown>(() => editor.invoke(request)));
  }
  const look = () => hold(coverOf(popup));
  const resized = new ResizeObserver(look);
  // Toasts move when others come and go, which changes the size of their container.
  for (const element of [popup, overlay.parentElement, document.body]) if (element) resized.observe(element);
  // A pop-up appears first, and is then moved to its place.
  const changed = new MutationObserver(look);
  changed.observe(overlay, { attributeFilter: ["style", "data-ending-style"] });
  if (popup.hasAttribute("data-ui-popup")) window.addEventListener("blur", pressOutside);
  const returnKeys = followBorrowedKeys(overlay);
  return () => {
    window.removeEventListener("blur", pressOutside);
    resized.disconnect();
    changed.disconnect();
    hold(undefined);
    // The focus can return only after the view was released.
    void requests.run(returnKeys);
  };
}
