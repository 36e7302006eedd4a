import { type ReactNode, useCallback, useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import styles from "./popup.module.css";

const CLOSE_DELAY_MS = 200;
const GAP = 18;

type ItemRect = Pick<DOMRect, "top" | "left" | "height">;
type ItemTooltip = ReactNode | ((menu: { closeMenu: () => void }) => ReactNode);

/** A tooltip to the left of a list item. It can contain controls, since it stays open while the pointer is over it. */
export function useDropdownItemTooltip() {
  const [tooltipState, setTooltipState] = useState<{ index: number; rect: ItemRect } | null>(null);
  const timer = useRef<number>(undefined);
  const clearTooltipCloseTimer = useCallback(() => window.clearTimeout(timer.current), []);
  useEffect(() => clearTooltipCloseTimer, [clearTooltipCloseTimer]);

  function openTooltipAt(index: number, rect: ItemRect) {
    clearTooltipCloseTimer();
    setTooltipState({ index, rect });
  }

  function resetTooltip() {
    clearTooltipCloseTimer();
    setTooltipState(null);
  }

  function scheduleCloseTooltip() {
    clearTooltipCloseTimer();
    timer.current = window.setTimeout(resetTooltip, CLOSE_DELAY_MS);
  }

  function renderTooltipPortal({ tooltip }: { readonly tooltip?: ItemTooltip }, closeMenu: () => void): ReactNode {
    if (!tooltip || !tooltipState) return null;
    const { top, left, height } = tooltipState.rect;
    return createPortal(
      <div
        role="tooltip"
        className={styles.itemTooltip}
        style={{ top: top + height / 2, left: left - GAP }}
        onMouseEnter={clearTooltipCloseTimer}
        onMouseLeave={scheduleCloseTooltip}
        onMouseDown={(event) => event.stopPropagation()}
      >
        {typeof tooltip === "function" ? tooltip({ closeMenu }) : tooltip}
      </div>,
      document.body,
    );
  }

  return {
    tooltipState,
    openTooltipAt,
    scheduleCloseTooltip,
    clearTooltipCloseTimer,
    resetTooltip,
    renderTooltipPortal,
  };
}
