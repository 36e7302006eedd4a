/**
 * A panel that opens at a field of the form. It is rendered within the dialog, so that the dialog allows the focus to
 * move into it.
 */
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { isComposing } from "../../../ui-kit/index.ts";
import styles from "./form.module.css";

const GAP = 8;
const WINDOW_MARGIN = 16;

type Anchor = RefObject<HTMLElement | null>;

export interface PanelHeights {
  readonly minScrollableHeight: number;
  readonly minimumPanelHeight: number;
  /** The height of the parts that don't scroll. */
  readonly reservedHeight: number;
}

interface Placement {
  readonly placement: "top" | "bottom";
  readonly panelMaxHeight: number;
  readonly scrollableMaxHeight: number;
}

/** Places the panel below the field, or above it if there is too little room below and more above. */
export function placeDropdown(
  { top, bottom }: Pick<DOMRect, "top" | "bottom">,
  windowHeight: number,
  heights: PanelHeights,
): Placement {
  const below = windowHeight - bottom - GAP - WINDOW_MARGIN;
  const above = top - GAP - WINDOW_MARGIN;
  const goesUp = below < heights.minimumPanelHeight && above > below;
  const panelMaxHeight = Math.max(goesUp ? above : below, heights.minimumPanelHeight);
  return {
    placement: goesUp ? "top" : "bottom",
    panelMaxHeight,
    scrollableMaxHeight: Math.max(panelMaxHeight - heights.reservedHeight, heights.minScrollableHeight),
  };
}

function useDropdownPlacement(anchor: Anchor, heights: PanelHeights): Placement {
  const [placed, setPlaced] = useState<Placement>({
    placement: "bottom",
    panelMaxHeight: heights.minimumPanelHeight,
    scrollableMaxHeight: heights.minScrollableHeight,
  });
  useLayoutEffect(() => {
    const place = () => {
      if (anchor.current) setPlaced(placeDropdown(anchor.current.getBoundingClientRect(), window.innerHeight, heights));
    };
    place();
    window.addEventListener("resize", place);
    return () => window.removeEventListener("resize", place);
  }, [anchor, heights]);
  return placed;
}

interface Position {
  readonly left: number;
  readonly width: number;
  readonly top?: number;
  readonly bottom?: number;
}

/** Keeps the panel at its field while a container scrolls. */
function useFloatingPanelPosition(
  anchor: Anchor,
  placement: Placement["placement"],
  width: number | undefined,
): Position | undefined {
  const [position, setPosition] = useState<Position>();
  useLayoutEffect(() => {
    const follow = () => {
      const rect = anchor.current?.getBoundingClientRect();
      if (!rect) return;
      const side = placement === "top" ? { bottom: window.innerHeight - rect.top + GAP } : { top: rect.bottom + GAP };
      setPosition({ left: rect.left, width: width ?? rect.width, ...side });
    };
    follow();
    window.addEventListener("resize", follow);
    window.addEventListener("scroll", follow, true);
    return () => {
      window.removeEventListener("resize", follow);
      window.removeEventListener("scroll", follow, true);
    };
  }, [anchor, placement, width]);
  return position;
}

interface FloatingPanelProps {
  readonly label: string;
  readonly anchor: Anchor;
  readonly heights: PanelHeights;
  /** The panel's width. By default it is that of the field. */
  readonly width?: number;
  readonly onClose: () => void;
  readonly children: (scrollableMaxHeight: number) => ReactNode;
}

/**
 * The panel is open while it is rendered. A click outside closes it. So does Escape, which returns the focus to the
 * field.
 */
export function FloatingPanel({ label, anchor, heights, width, onClose, children }: FloatingPanelProps) {
  const panel = useRef<HTMLDivElement>(null);
  const { placement, panelMaxHeight, scrollableMaxHeight } = useDropdownPlacement(anchor, heights);
  const position = useFloatingPanelPosition(anchor, placement, width);
  useEffect(() => {
    function onPress({ target }: PointerEvent) {
      const isInside = target instanceof Node && [panel, anchor].some(({ current }) => current?.contains(target));
      if (!isInside) onClose();
    }
    document.addEventListener("pointerdown", onPress, true);
    return () => document.removeEventListener("pointerdown", onPress, true);
  }, [anchor, onClose]);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a set of fields is something else
    <div
      ref={panel}
      role="group"
      aria-label={label}
      className={styles.panel}
      style={{ ...position, maxHeight: panelMaxHeight }}
      onKeyDown={(event) => {
        if (event.key !== "Escape" || isComposing(event.nativeEvent)) return;
        // Otherwise Escape would close the dialog as well.
        event.stopPropagation();
        anchor.current?.focus();
        onClose();
      }}
    >
      {children(scrollableMaxHeight)}
    </div>
  );
}
