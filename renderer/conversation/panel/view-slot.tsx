import { type ReactNode, useLayoutEffect, useRef } from "react";
import type { SurfaceBounds } from "../../../shared/surfaces/index.ts";
import { NATIVE_SURFACE_SLOT } from "../desktop/index.ts";
import styles from "./panel.module.css";

interface ViewSlotProps {
  /**
   * Is called at once, and whenever the slot has moved or changed its size. It should be the same function on each
   * render.
   */
  readonly onBounds: (bounds: SurfaceBounds) => void;
  /** Is visible until the view is there, and while it is hidden for a pop-up. */
  readonly children?: ReactNode;
}

/**
 * The place over which the main process lays a view. It reaches to the window's corner, so it can't move without a
 * change of its size, which is what is observed.
 */
export function ViewSlot({ onBounds, children }: ViewSlotProps) {
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const slot = ref.current;
    if (!slot) return;
    function report() {
      const { x = 0, y = 0, width = 0, height = 0 } = slot?.getBoundingClientRect() ?? {};
      if (width > 0 && height > 0) onBounds({ x, y, width, height });
    }
    const observer = new ResizeObserver(report);
    observer.observe(slot);
    window.addEventListener("resize", report);
    report();
    return () => {
      observer.disconnect();
      window.removeEventListener("resize", report);
    };
  }, [onBounds]);
  return (
    <div ref={ref} className={styles.slot} {...{ [NATIVE_SURFACE_SLOT]: "" }}>
      {children}
    </div>
  );
}
