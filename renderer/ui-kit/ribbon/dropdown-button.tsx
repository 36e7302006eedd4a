import { type ComponentProps, useContext } from "react";
import { CommandButton, ToolButton } from "../commands/command-button.tsx";
import { CloseAroundContext, useAppearance, useCommandState } from "../commands/command-provider.tsx";
import { Menu } from "../overlays/menu.tsx";
import { Popover } from "../overlays/popover.tsx";
import { t } from "../texts.ts";
import type { ControlSize, Dropdown, RibbonMenu, RibbonSplit } from "./layout.ts";
import styles from "./ribbon.module.css";

type DropdownButtonProps<State> = ComponentProps<typeof ToolButton> & { readonly dropdown: Dropdown<State> };

function DropdownButton<State>({ dropdown, ...face }: DropdownButtonProps<State>) {
  const closeAround = useContext(CloseAroundContext);
  const button = <ToolButton arrow {...face} />;
  if (face.hidden || face.enabled === false) return button;
  if ("items" in dropdown) return <Menu trigger={button} items={dropdown.items} />;
  return (
    <Popover label={face.label} trigger={button}>
      {(close) => (
        <dropdown.popup
          close={() => {
            close();
            closeAround();
          }}
        />
      )}
    </Popover>
  );
}

export function MenuButton<State>({ menu, size }: { readonly menu: RibbonMenu<State>; readonly size: ControlSize }) {
  const swatch = useCommandState((state: State) => menu.swatch?.(state));
  return <DropdownButton {...useAppearance(menu)} icon={menu.icon} size={size} swatch={swatch} dropdown={menu} />;
}

/** A command with a menu. In a large one, the icon runs the command, and the label with the arrow opens the menu. */
export function SplitButton<State>({
  split,
  size,
}: {
  readonly split: RibbonSplit<State>;
  readonly size: ControlSize;
}) {
  const { label, enabled, hidden, note } = useAppearance(split.command);
  const swatch = useCommandState((state: State) => split.swatch?.(state));
  if (hidden) return null;
  const large = size === "large";
  return (
    <div className={styles.split} data-size={size}>
      <CommandButton command={split.command} size={size} swatch={swatch} caption={large ? "" : undefined} />
      <DropdownButton
        label={t.optionsOf({ label })}
        caption={large ? label : ""}
        size={size}
        enabled={enabled}
        note={enabled ? undefined : note}
        dropdown={split}
        className={styles.splitArrow}
      />
    </div>
  );
}
