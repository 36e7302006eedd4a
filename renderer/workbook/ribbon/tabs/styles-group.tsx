import type { MenuEntry, RibbonGroup, RibbonItem } from "../../../ui-kit/index.ts";
import { CELL_STYLES } from "../commands/cell-styles.ts";
import { hasSelection, sendCommand, sends } from "../send.ts";
import type { RibbonState } from "../state.ts";
import { t } from "./messages.ts";
import styles from "./styles-group.module.css";

const rule = (panel: string, label: () => string) => sends(`conditional-format:${panel}`, { label });

const CONDITIONAL_MENU: readonly MenuEntry<RibbonState>[] = [
  rule("highlight", t.highlightRule),
  rule("rank", t.rankRule),
  "separator",
  rule("data-bar", t.dataBars),
  rule("color-scale", t.colorScales),
  rule("icons", t.iconSets),
  "separator",
  rule("new", t.newRule),
  {
    kind: "submenu",
    label: t.clearRules,
    items: [rule("clear-selection", t.clearRulesHere), rule("clear-sheet", t.clearRulesSheet)],
  },
  rule("manage", t.manageRules),
];

const cellStyleGallery: RibbonItem<RibbonState> = {
  kind: "gallery",
  label: t.cellStyles,
  icon: "palette",
  enabled: hasSelection,
  columns: 5,
  itemWidth: 84,
  itemHeight: 28,
  sections: () => [
    {
      items: CELL_STYLES.map(({ id, label, style }) => ({
        id,
        label,
        preview: (
          <span
            className={styles.sample}
            style={{
              background: style.fillColor ?? undefined,
              color: style.fontColor ?? undefined,
              fontWeight: style.bold ? 600 : undefined,
              borderBottom: style.borderBottom ? `2px solid ${style.borderBottom.color}` : undefined,
            }}
          >
            {label()}
          </span>
        ),
      })),
    },
  ],
  pick: (id) => sendCommand(`cell-style:${id}`),
};

export const STYLES_GROUP: RibbonGroup<RibbonState> = {
  id: "styles",
  label: t.styles,
  icon: "palette",
  items: [
    { kind: "menu", label: t.conditional, icon: "conditional", enabled: hasSelection, items: CONDITIONAL_MENU },
    cellStyleGallery,
  ],
};
