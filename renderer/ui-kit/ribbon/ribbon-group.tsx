import type { ReactNode } from "react";
import { CommandButton, ToolButton } from "../commands/command-button.tsx";
import { CloseAroundContext } from "../commands/command-provider.tsx";
import { inOrder } from "../in-order.ts";
import { textOf } from "../messages.ts";
import { Popover } from "../overlays/popover.tsx";
import { MenuButton, SplitButton } from "./dropdown-button.tsx";
import type { ControlSize, RibbonGroup, RibbonItem } from "./layout.ts";
import styles from "./ribbon.module.css";
import { GalleryControl } from "./ribbon-gallery.tsx";

/**
 * How a group is shown if there is little space. "tight" hides the labels of small buttons and replaces galleries by
 * buttons. "folded" replaces the group by a single button.
 */
export type Fit = "full" | "tight" | "folded";

function drawItems<State>(items: readonly RibbonItem<State>[], size: ControlSize, tight: boolean): ReactNode {
  return inOrder(items.map((item) => drawItem(item, size, tight)));
}

function drawItem<State>(item: RibbonItem<State>, size: ControlSize, tight: boolean): ReactNode {
  if (item === "separator") return <span className={styles.separator} />;
  if ("run" in item) return <CommandButton command={item} size={size} />;
  switch (item.kind) {
    case "button":
      return <CommandButton command={item.command} size={item.size} />;
    case "menu":
      return <MenuButton menu={item} size={item.size ?? size} />;
    case "split":
      return <SplitButton split={item} size={item.size ?? size} />;
    case "gallery":
      return <GalleryControl gallery={item} size={item.size ?? size} tight={tight} />;
    case "custom":
      return <item.component />;
    case "stack":
      return (
        <div className={styles.stack} data-ticks={item.ticks && !tight}>
          {drawItems(item.items, "small", tight)}
        </div>
      );
    case "rows": {
      const drawRow = (row: readonly RibbonItem<State>[]) => (
        <div className={styles.row}>{drawItems(row, "icon", tight)}</div>
      );
      return <div className={styles.rows}>{inOrder(item.rows.map(drawRow))}</div>;
    }
  }
}

export function Group<State>({ group, fit }: { readonly group: RibbonGroup<State>; readonly fit: Fit }) {
  const label = textOf(group.label);
  if (fit === "folded") {
    return (
      <div className={styles.group}>
        <Popover
          label={label}
          trigger={<ToolButton label={label} icon={group.icon} size="large" arrow />}
          className={styles.unfolded}
        >
          {(close) => (
            <CloseAroundContext value={close}>
              <Group group={group} fit="full" />
            </CloseAroundContext>
          )}
        </Popover>
      </div>
    );
  }
  return (
    <fieldset aria-label={label} className={styles.group} data-fit={fit} data-density="compact">
      <div className={styles.controls}>{drawItems(group.items, "large", fit === "tight")}</div>
      <div className={styles.caption}>
        {label}
        {group.launcher && (
          <CommandButton command={{ ...group.launcher, icon: "launcher" }} size="icon" className={styles.launcher} />
        )}
      </div>
    </fieldset>
  );
}
