import { defineMessages, type RibbonGroup, Select, useCommandState, usePerform } from "../../../ui-kit/index.ts";
import { makeRoomForNumbers, withDecimals } from "../../numbers/index.ts";
import { numberFormatPresets, presetOf } from "../../panels/index.ts";
import { coversColumns, type GridTarget, onSelection, type ViewCommandContext } from "../../view/index.ts";
import { controlFor, defineAction, defineCommand, send } from "../command.ts";
import { hasSelection, type RibbonState } from "../state.ts";
import { applyStyle, formatOf } from "./formats.ts";
import { inOneStep } from "./one-step.ts";

const t = defineMessages({
  number: ["数字", "Number"],
  numberFormat: ["数字格式", "Number format"],
  customFormat: ["自定义", "Custom"],
  currency: ["货币格式", "Currency"],
  percent: ["百分比样式", "Percent Style"],
  comma: ["千位分隔样式", "Comma Style"],
  decimalsMore: ["增加小数位数", "Increase Decimal"],
  decimalsLess: ["减少小数位数", "Decrease Decimal"],
});

/** Sets the number format, which is a pattern or the name of a preset. */
function setNumberFormat(target: GridTarget, argument: string, context: ViewCommandContext) {
  const pattern = numberFormatPresets.find(({ label }) => label === argument)?.pattern ?? argument;
  if (!pattern) return;
  // For whole columns, only the style is set. The grid's method for number formats would also process the values of all
  // cells.
  if (target.ranges.every((range) => coversColumns(target, range)))
    return applyStyle(context, { numberFormat: pattern });
  inOneStep(target, () => {
    for (const range of target.ranges) target.sheet.getRange(range).setNumberFormat(pattern);
    makeRoomForNumbers(target);
  });
}

const format = defineAction("format", onSelection(setNumberFormat), {
  "Mod+Shift+Backquote": "General",
  "Mod+Shift+Digit1": "#,##0.00",
  "Mod+Shift+Digit2": "Time",
  "Mod+Shift+Digit3": "Short Date",
  "Mod+Shift+Digit4": "Currency",
  "Mod+Shift+Digit5": "0%",
  "Mod+Shift+Digit6": "Scientific",
});

const stepDecimals = (step: 1 | -1) =>
  onSelection((target, _, context) =>
    setNumberFormat(target, withDecimals(formatOf(target).numberFormat, step), context),
  );

function NumberFormatSelect() {
  const perform = usePerform();
  const [enabled, pattern] = useCommandState(
    (state: RibbonState) => [hasSelection(state), state.selectionFormat?.numberFormat ?? ""] as const,
  );
  return (
    <Select
      label={t.numberFormat()}
      width={124}
      disabled={!enabled}
      placeholder={enabled ? t.customFormat() : ""}
      value={presetOf(pattern)}
      options={numberFormatPresets.map(({ label, name }) => ({ value: label, label: name() }))}
      onChange={(label) => perform(() => send(format, label))}
    />
  );
}

export const NUMBER_GROUP: RibbonGroup<RibbonState> = {
  id: "number",
  label: t.number,
  icon: "number",
  items: [
    {
      kind: "rows",
      rows: [
        [{ kind: "custom", component: NumberFormatSelect }],
        [
          controlFor(format, { choice: "Currency", label: t.currency, icon: "currency" }),
          controlFor(format, { choice: "0%", label: t.percent, icon: "percent" }),
          controlFor(format, { choice: "#,##0.00", label: t.comma, icon: "thousands" }),
          "separator",
          defineCommand("decimals-more", { label: t.decimalsMore, icon: "decimalsMore", run: stepDecimals(1) }),
          defineCommand("decimals-less", { label: t.decimalsLess, icon: "decimalsLess", run: stepDecimals(-1) }),
        ],
      ],
    },
  ],
};
