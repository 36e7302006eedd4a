import { ContextMenu as BaseContextMenu } from "@base-ui/react/context-menu";
import { Menu as Base } from "@base-ui/react/menu";
import type { ComponentProps, ReactElement } from "react";
import { classNames, type Styled } from "../class-names.ts";
import type { MenuItems } from "../commands/command.ts";
import { returnFocus, usePopupFocus } from "../focus.ts";
import { MenuEntries } from "./menu-items.tsx";
import { guardOverlay } from "./overlay-guard.ts";
import { type Placement, POPUP_MARKS, usePointAnchor, type WindowPoint } from "./popover.tsx";
import styles from "./popup.module.css";

interface MenuPopupProps<State> extends Styled, Placement {
  readonly items: MenuItems<State>;
  readonly anchor?: Base.Positioner.Props["anchor"];
  readonly sideOffset?: number;
  readonly finalFocus: Base.Popup.Props["finalFocus"];
}

function MenuPopup<State>({ items, anchor, side, align, sideOffset, className, ...rest }: MenuPopupProps<State>) {
  return (
    <Base.Portal>
      <Base.Positioner
        ref={guardOverlay}
        anchor={anchor}
        side={side}
        align={align}
        sideOffset={sideOffset}
        className={styles.positioner}
      >
        <Base.Popup className={classNames(styles.menu, className)} {...POPUP_MARKS} {...rest}>
          <MenuEntries items={items} />
        </Base.Popup>
      </Base.Positioner>
    </Base.Portal>
  );
}

interface MenuProps<State> extends Styled, Placement {
  readonly trigger: ReactElement;
  readonly items: MenuItems<State>;
}

export function Menu<State>({ trigger, ...popup }: MenuProps<State>) {
  const { noteOpener, finalFocus } = usePopupFocus();
  return (
    <Base.Root modal={false} onOpenChange={noteOpener}>
      <Base.Trigger render={trigger} />
      <MenuPopup align="start" sideOffset={4} finalFocus={finalFocus} {...popup} />
    </Base.Root>
  );
}

/** A `div` with a context menu. Its own `onContextMenu` is called first, and can select the clicked item. */
export function ContextMenu<State>({ items, ...area }: ComponentProps<"div"> & { readonly items: MenuItems<State> }) {
  const { finalFocus } = usePopupFocus();
  return (
    <BaseContextMenu.Root>
      <BaseContextMenu.Trigger {...area} />
      <MenuPopup items={items} finalFocus={finalFocus} />
    </BaseContextMenu.Root>
  );
}

interface MenuAtProps<State> extends Styled {
  readonly point: WindowPoint;
  readonly items: MenuItems<State>;
  readonly onClose: () => void;
}

/**
 * A context menu at a point, which is open as long as it is rendered. It is used for canvases, which determine
 * themselves what was clicked.
 */
export function MenuAt<State>({ point, onClose, ...popup }: MenuAtProps<State>) {
  const anchor = usePointAnchor(point);
  function close(open: boolean) {
    if (open) return;
    // The focus isn't moved if the person has changed to another view or window.
    if (document.hasFocus()) returnFocus();
    onClose();
  }
  return (
    <BaseContextMenu.Root open onOpenChange={close}>
      <MenuPopup anchor={anchor} side="bottom" align="start" finalFocus={false} {...popup} />
    </BaseContextMenu.Root>
  );
}
