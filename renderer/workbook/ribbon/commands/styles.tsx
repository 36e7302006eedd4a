import { CFNumberOperator, CFRuleType, CFSubRuleType } from "@univerjs/sheets-conditional-formatting";
import { ISidebarService } from "@univerjs/ui";
import { defineMessages, type MenuEntry, type RibbonGroup, type RibbonItem } from "../../../ui-kit/index.ts";
import { type GridTarget, onSelection } from "../../view/index.ts";
import { controlFor, defineAction, send } from "../command.ts";
import { hasSelection, type RibbonState } from "../state.ts";
import { CELL_STYLES } from "./cell-styles.ts";
import { style } from "./formats.ts";
import styles from "./styles.module.css";

const t = defineMessages({
  styles: ["样式", "Styles"],
  conditional: ["条件格式", "Conditional Formatting"],
  highlightRule: ["突出显示单元格…", "Highlight Cells…"],
  rankRule: ["最前/最后规则…", "Top/Bottom Rules…"],
  dataBars: ["数据条…", "Data Bars…"],
  colorScales: ["色阶…", "Color Scales…"],
  iconSets: ["图标集…", "Icon Sets…"],
  newRule: ["新建规则…", "New Rule…"],
  manageRules: ["管理规则…", "Manage Rules…"],
  clearRules: ["清除规则", "Clear Rules"],
  clearRulesHere: ["清除所选单元格的规则", "From Selected Cells"],
  clearRulesSheet: ["清除整张工作表的规则", "From the Whole Sheet"],
  cellStyles: ["单元格样式", "Cell Styles"],
});

/** The numbers that the grid's panel for conditional formats gives to its pages. */
const RULE_PANELS = {
  new: 1,
  manage: 2,
  highlight: 3,
  rank: 4,
  formula: 5,
  "color-scale": 6,
  "data-bar": 7,
  icons: 8,
  "clear-selection": 9,
  "clear-sheet": 10,
} as const;

const NEW_RULES: readonly string[] = ["new", "highlight"] satisfies (keyof typeof RULE_PANELS)[];

/**
 * Whether the selected cells contain numbers, below an optional heading. The grid may leave out the bounds of whole
 * rows and columns.
 */
function holdsNumbers({ sheet, range }: GridTarget): boolean {
  const [row, column] = [range.getRow() || 0, range.getColumn() || 0];
  const rows = range.getHeight() === 1 ? [row] : [row, row + 1];
  return rows.some((one) => typeof sheet.getRange(one, column).getRawValue() === "number");
}

/**
 * Presets a condition for numbers in the form for a new rule, which would begin with one for texts. The panel is opened
 * again with that condition.
 */
function beginWithNumbers({ runtime }: GridTarget): void {
  const panel = runtime.univer.__getInjector().get(ISidebarService);
  const rule = {
    type: CFRuleType.highlightCell,
    subType: CFSubRuleType.number,
    operator: CFNumberOperator.greaterThan,
  };
  const form = { rule: {}, ...panel.options.children };
  const children = { ...form, rule: { ...form.rule, rule }, key: crypto.randomUUID() };
  panel.open({ ...panel.options, children });
}

const openRules = defineAction(
  "conditional-format",
  onSelection((target, panel) => {
    target.api.syncExecuteCommand("sheet.operation.open.conditional.formatting.panel", {
      value: new Map<string, number>(Object.entries(RULE_PANELS)).get(panel),
    });
    if (NEW_RULES.includes(panel) && holdsNumbers(target)) beginWithNumbers(target);
  }),
);
const rule = (choice: keyof typeof RULE_PANELS, label: () => string) => controlFor(openRules, { choice, label });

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

const setCellStyle = defineAction(
  "cell-style",
  style((name) => CELL_STYLES.find(({ id }) => id === name)?.style),
);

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
  pick: (id) => send(setCellStyle, id),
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
