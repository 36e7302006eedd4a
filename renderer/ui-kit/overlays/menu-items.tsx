import { Menu as Base } from "@base-ui/react/menu";
import type { ReactNode } from "react";
import { type Command, type MenuEntry, type MenuItems, type Submenu, textIn } from "../commands/command.ts";
import { useAppearance, useCurrentState, usePerform } from "../commands/command-provider.tsx";
import { Icon } from "../icons/icon.tsx";
import type { IconName } from "../icons/icon-table.ts";
import { inOrder } from "../in-order.ts";
import { guardOverlay } from "./overlay-guard.ts";
import { POPUP_MARKS } from "./popover.tsx";
import styles from "./popup.module.css";

interface ItemFaceProps {
  readonly label: ReactNode;
  readonly icon?: IconName;
  readonly checked?: boolean;
  readonly keys?: string;
}

export function ItemFace({ label, icon, checked, keys }: ItemFaceProps) {
  const mark = checked ? "check" : icon;
  return (
    <>
      <span className={styles.mark}>{mark && <Icon name={mark} />}</span>
      <span className={styles.label}>{label}</span>
      {keys && (
        <kbd className={styles.keys} aria-hidden>
          {keys}
        </kbd>
      )}
    </>
  );
}

function CommandItem<State>({ command }: { readonly command: Command<State> }) {
  const { hidden, enabled, note, ...face } = useAppearance(command);
  const perform = usePerform<State>();
  if (hidden) return null;
  const shared = {
    className: styles.item,
    disabled: !enabled,
    title: note,
    "data-command": command.id,
    "data-danger": command.danger || undefined,
    onClick: () => perform(command.run),
    children: <ItemFace {...face} icon={command.icon} />,
  };
  return face.checked === undefined ? (
    <Base.Item {...shared} />
  ) : (
    <Base.CheckboxItem checked={face.checked} closeOnClick {...shared} />
  );
}

function SubmenuItem<State>({ submenu }: { readonly submenu: Submenu<State> }) {
  const { hidden, enabled, note, label } = useAppearance(submenu);
  if (hidden) return null;
  return (
    <Base.SubmenuRoot>
      <Base.SubmenuTrigger className={styles.item} disabled={!enabled} title={note}>
        <ItemFace label={label} icon={submenu.icon} />
        <Icon name="chevronRight" size={12} />
      </Base.SubmenuTrigger>
      <Base.Portal>
        <Base.Positioner ref={guardOverlay} sideOffset={4} alignOffset={-4} className={styles.positioner}>
          <Base.Popup className={styles.menu} {...POPUP_MARKS}>
            <MenuEntries items={submenu.items} />
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.SubmenuRoot>
  );
}

export function MenuEntries<State>({ items }: { readonly items: MenuItems<State> }) {
  const state = useCurrentState<State>();
  function draw(entry: MenuEntry<State>) {
    if (entry === "separator") return <hr className={styles.separator} />;
    if ("run" in entry) return <CommandItem command={entry} />;
    if (entry.kind === "submenu") return <SubmenuItem submenu={entry} />;
    return <div className={styles.heading}>{textIn(entry.label, state)}</div>;
  }
  return inOrder((typeof items === "function" ? items(state) : items).map(draw));
}

/** A command that looks like a menu item. It is used at the end of pop-ups. */
export function PopupCommand<State>({
  command,
  close,
}: {
  readonly command: Command<State>;
  readonly close: () => void;
}) {
  const { hidden, enabled, note, ...face } = useAppearance(command);
  const perform = usePerform<State>();
  if (hidden) return null;
  function run() {
    close();
    perform(command.run);
  }
  return (
    <button
      type="button"
      className={styles.item}
      title={note}
      aria-disabled={!enabled}
      aria-pressed={face.checked}
      data-command={command.id}
      onClick={enabled ? run : undefined}
    >
      <ItemFace {...face} icon={command.icon} />
    </button>
  );
}
