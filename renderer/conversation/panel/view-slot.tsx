import { type ReactNode, useLayoutEffect, useRef } from "react";
import type { SurfaceBounds } from "../../../shared/surfaces/index.ts";
import { NATIVE_SURFACE_SLOT } from "../desktop/index.ts";
import styles from "./panel.module.css";

interface ViewSlotProps {
  /** Called at once, and whenever the place changes. It should keep its identity. */
  readonly onBounds: (bounds: SurfaceBounds) => void;
  /** Seen until the view is there, and while it yields to a pop-up. */
  readonly children?: ReactNode;
}

/** The place over which the main process lays a view. It ends at the window's corner, so it can't move unresized. */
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
