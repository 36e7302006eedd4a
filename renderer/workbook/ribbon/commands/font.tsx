/** The commands for fonts. While a cell is being edited, they apply to the selected text. */
import { clamp } from "../../../../shared/index.ts";
import type { WorkbookStyleEdit } from "../../../../shared/workbook/index.ts";
import {
  ColorPicker,
  Combobox,
  defineMessages,
  type PopupContent,
  type RibbonGroup,
  useCommandState,
  usePerform,
} from "../../../ui-kit/index.ts";
import { FONT_FAMILIES, FONT_SIZES } from "../../panels/index.ts";
import { type CommandHandler, onSelection } from "../../view/index.ts";
import { controlFor, defineAction, defineCommand, send } from "../command.ts";
import { hasSelection, type RibbonState, ribbonStore, type WorkbookCommand } from "../state.ts";
import { bordersMenu } from "./borders.ts";
import { formatCells } from "./format-cells.tsx";
import { applyStyle, formatOf, style } from "./formats.ts";

const t = defineMessages({
  font: ["字体", "Font"],
  fontFamily: ["字体", "Font"],
  fontSize: ["字号", "Font size"],
  larger: ["增大字号", "Increase Font Size"],
  smaller: ["减小字号", "Decrease Font Size"],
  bold: ["加粗", "Bold"],
  italic: ["倾斜", "Italic"],
  underline: ["下划线", "Underline"],
  doubleUnderline: ["双下划线", "Double Underline"],
  strike: ["删除线", "Strikethrough"],
  fillColor: ["填充颜色", "Fill Color"],
  noFill: ["无填充", "No Fill"],
  fontColor: ["字体颜色", "Font Color"],
  automatic: ["自动", "Automatic"],
});

/** Switches a property of the font "on" or "off". Without an argument, it becomes the opposite of the active cell's. */
function toggle(
  name: "bold" | "italic" | "underline" | "strike",
  inText: string,
  more: Partial<WorkbookCommand> & { readonly gridKeys?: readonly string[] },
): WorkbookCommand {
  return defineCommand(name, {
    label: t[name],
    icon: name === "strike" ? "strikethrough" : name,
    checked: (state) => state.selectionFormat?.[name] === true,
    ...more,
    run: onSelection((target, argument, context) => {
      if (target.workbook.isCellEditing()) return target.api.executeCommand(inText);
      const on = argument ? argument !== "off" : !formatOf(target)[name];
      const edit: WorkbookStyleEdit =
        name === "strike"
          ? { strikethrough: on }
          : name === "underline"
            ? { underline: on, ...(on && { underlineStyle: argument === "double" ? "double" : "single" }) }
            : { [name]: on };
      return applyStyle(context, edit);
    }),
  });
}

function setFont(inText: string, editOf: (argument: string) => WorkbookStyleEdit): CommandHandler {
  return onSelection((target, argument, context) => {
    const edit = editOf(argument);
    const [value] = Object.values(edit);
    return target.workbook.isCellEditing() ? target.api.executeCommand(inText, { value }) : applyStyle(context, edit);
  });
}

/** Returns the next size in the list. */
function stepFont(step: 1 | -1): CommandHandler {
  return onSelection((target, _, context) => {
    const size = formatOf(target).fontSize ?? 11;
    const next = step > 0 ? FONT_SIZES.find((one) => one > size) : FONT_SIZES.findLast((one) => one < size);
    const fontSize = next ?? clamp(size + step, 1, 409);
    return target.workbook.isCellEditing()
      ? target.api.executeCommand("sheet.command.set-range-fontsize", { value: fontSize })
      : applyStyle(context, { fontSize });
  });
}

const setFamily = defineAction(
  "font-family",
  setFont("sheet.command.set-range-font-family", (fontFamily) => ({ fontFamily })),
);
const setSize = defineAction(
  "font-size",
  setFont("sheet.command.set-range-fontsize", (size) => ({ fontSize: clamp(Number(size) || 11, 1, 409) })),
);

const FAMILY_OPTIONS = FONT_FAMILIES.map((value) => ({
  value,
  label: value,
  preview: <span style={{ fontFamily: `"${value}"` }}>{value}</span>,
}));
/** The font of cells for which neither the file nor the person has set one. */
const USUAL = { family: "Calibri", size: 11 };
const SIZE_OPTIONS = FONT_SIZES.map((size) => ({ value: String(size), label: String(size) }));

function FontFamilyBox() {
  const perform = usePerform();
  const [enabled, family] = useCommandState(
    (state: RibbonState) =>
      [hasSelection(state), state.selectionFormat && (state.selectionFormat.fontFamily ?? USUAL.family)] as const,
  );
  return (
    <Combobox
      label={t.fontFamily()}
      width={124}
      disabled={!enabled}
      value={family ?? undefined}
      options={FAMILY_OPTIONS}
      onChange={(name) => perform(() => send(setFamily, name))}
    />
  );
}

function FontSizeBox() {
  const perform = usePerform();
  const [enabled, size] = useCommandState(
    (state: RibbonState) =>
      [hasSelection(state), state.selectionFormat && (state.selectionFormat.fontSize ?? USUAL.size)] as const,
  );
  function apply(entered: string) {
    const points = Number.parseFloat(entered.normalize("NFKC").replace("。", "."));
    if (points > 0) perform(() => send(setSize, points));
  }
  return (
    <Combobox
      label={t.fontSize()}
      width={56}
      disabled={!enabled}
      value={size?.toString()}
      options={SIZE_OPTIONS}
      onChange={apply}
    />
  );
}

function remember(name: keyof RibbonState["lastColors"], color: string): void {
  ribbonStore.setState(({ lastColors }) => ({ lastColors: { ...lastColors, [name]: color } }));
}

const setFontColor = defineAction(
  "font-color",
  setFont("sheet.command.set-range-text-color", (color) => ({ fontColor: color === "none" ? null : color })),
);
const applyFont: WorkbookCommand = {
  ...setFontColor,
  label: t.fontColor,
  icon: "fontColor",
  enabled: hasSelection,
  run: ({ lastColors }) => send(setFontColor, lastColors.font),
};
const FontColorPopup: PopupContent = ({ close }) => (
  <ColorPicker
    value={useCommandState((state: RibbonState) => state.selectionFormat?.fontColor)}
    noneLabel={t.automatic()}
    onNone={() => {
      close();
      send(setFontColor, "none");
    }}
    onPick={({ color }) => {
      close();
      remember("font", color);
      send(setFontColor, color);
    }}
  />
);

const setFill = defineAction(
  "fill",
  style((color) => ({ fillColor: color === "none" ? null : color })),
);
const applyFill: WorkbookCommand = {
  ...setFill,
  label: t.fillColor,
  icon: "fill",
  enabled: hasSelection,
  run: ({ lastColors }) => send(setFill, lastColors.fill),
};
const FillPopup: PopupContent = ({ close }) => (
  <ColorPicker
    value={useCommandState((state: RibbonState) => state.selectionFormat?.fillColor)}
    noneLabel={t.noFill()}
    onNone={() => {
      close();
      send(setFill, "none");
    }}
    onPick={({ color }) => {
      close();
      remember("fill", color);
      send(setFill, color);
    }}
  />
);

const underline = toggle("underline", "sheet.command.set-range-underline", { keys: ["Mod+U"] });

export const FONT_GROUP: RibbonGroup<RibbonState> = {
  id: "font",
  label: t.font,
  icon: "font",
  launcher: controlFor(formatCells, { label: formatCells.label, icon: "options" }),
  items: [
    {
      kind: "rows",
      rows: [
        [
          { kind: "custom", component: FontFamilyBox },
          { kind: "custom", component: FontSizeBox },
          defineCommand("font-larger", { label: t.larger, icon: "fontLarger", run: stepFont(1) }),
          defineCommand("font-smaller", { label: t.smaller, icon: "fontSmaller", run: stepFont(-1) }),
        ],
        [
          toggle("bold", "sheet.command.set-range-bold", { keys: ["Mod+B"] }),
          toggle("italic", "sheet.command.set-range-italic", { keys: ["Mod+I"] }),
          {
            kind: "split",
            command: underline,
            items: [
              controlFor(underline, { choice: "on", label: t.underline }),
              controlFor(underline, { choice: "double", label: t.doubleUnderline }),
            ],
          },
          toggle("strike", "sheet.command.set-range-stroke", { gridKeys: ["Mod+Digit5"] }),
          "separator",
          bordersMenu,
          { kind: "split", command: applyFill, swatch: ({ lastColors }) => lastColors.fill, popup: FillPopup },
          { kind: "split", command: applyFont, swatch: ({ lastColors }) => lastColors.font, popup: FontColorPopup },
        ],
      ],
    },
  ],
};
