import { Popover as Base } from "@base-ui/react/popover";
import { type ReactElement, type ReactNode, useEffect, useMemo, useRef, useState } from "react";
import { classNames, type Styled } from "../class-names.ts";
import { returnFocus, usePopupFocus } from "../focus.ts";
import { guardOverlay } from "./overlay-guard.ts";
import styles from "./popup.module.css";
import type { Side } from "./tooltip.tsx";

export interface Placement {
  readonly side?: Side;
  readonly align?: "start" | "center" | "end";
}

/** Attributes that mark a pop-up for the handling of focus and keys. */
export const POPUP_MARKS = { "data-ui-chrome": "", "data-ui-popup": "" };

interface PopoverProps extends Styled, Placement {
  readonly label: string;
  readonly trigger: ReactElement;
  readonly open?: boolean;
  /** If there is little space, the pop-up becomes lower instead of moving to the side of its trigger. */
  readonly shrinks?: boolean;
  /** Whether the pop-up already opens when the pointer is over the trigger. */
  readonly opensOnHover?: boolean;
  readonly onOpenChange?: (open: boolean) => void;
  readonly children: ReactNode | ((close: () => void) => ReactNode);
}

export function Popover(props: PopoverProps) {
  const {
    label,
    trigger,
    open,
    shrinks = false,
    opensOnHover,
    onOpenChange,
    side,
    align = "start",
    className,
    children,
    ...rest
  } = props;
  const [ownOpen, setOwnOpen] = useState(false);
  const { noteOpener, finalFocus } = usePopupFocus();
  const popup = useRef<HTMLDivElement>(null);
  // After a click, a focus ring around the first option would look like a selection.
  function initialFocus(by: string) {
    if (by !== "mouse" || popup.current?.querySelector("input")) return true;
    return popup.current?.querySelector<HTMLElement>("[data-takes-keys]") ?? popup.current;
  }
  function setOpen(next: boolean) {
    noteOpener(next);
    setOwnOpen(next);
    onOpenChange?.(next);
  }
  function close() {
    setOpen(false);
    returnFocus();
  }
  return (
    <Base.Root open={open ?? ownOpen} onOpenChange={setOpen}>
      <Base.Trigger render={trigger} openOnHover={opensOnHover} />
      <Base.Portal>
        <Base.Positioner
          ref={guardOverlay}
          side={side}
          align={align}
          sideOffset={4}
          collisionAvoidance={shrinks ? { fallbackAxisSide: "none" } : undefined}
          className={styles.positioner}
        >
          <Base.Popup
            aria-label={label}
            ref={popup}
            initialFocus={initialFocus}
            finalFocus={finalFocus}
            className={classNames(styles.popover, className)}
            {...POPUP_MARKS}
            {...rest}
          >
            {typeof children === "function" ? children(close) : children}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}

/** A point in coordinates of the window. */
export interface WindowPoint {
  readonly x: number;
  readonly y: number;
}

export function usePointAnchor({ x, y }: WindowPoint) {
  return useMemo(() => ({ getBoundingClientRect: () => new DOMRect(x, y) }), [x, y]);
}

interface PopoverAtProps {
  readonly label: string;
  readonly point: WindowPoint;
  readonly onClose: () => void;
  readonly children: ReactNode;
}

/**
 * A pop-up at a point, which is open as long as it is rendered. It is moved to fit into the window, and closes when the
 * window loses the focus.
 */
export function PopoverAt({ label, point, onClose, children }: PopoverAtProps) {
  const anchor = usePointAnchor(point);
  useEffect(() => {
    const close = () => onClose();
    window.addEventListener("blur", close);
    return () => window.removeEventListener("blur", close);
  }, [onClose]);
  useEffect(() => () => returnFocus(), []);
  return (
    <Base.Root open onOpenChange={() => onClose()}>
      <Base.Portal>
        <Base.Positioner
          ref={guardOverlay}
          anchor={anchor}
          side="right"
          align="start"
          collisionPadding={4}
          className={styles.positioner}
        >
          <Base.Popup
            aria-label={label}
            finalFocus={false}
            className={styles.popover}
            onContextMenu={(event) => event.preventDefault()}
            {...POPUP_MARKS}
          >
            {children}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
