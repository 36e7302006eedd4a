import { ColorPicker, type PopupContent, type RibbonGroup, useCommandState } from "../../../ui-kit/index.ts";
import { hasSelection, sendCommand, sends } from "../send.ts";
import { type RibbonState, ribbonStore, type WorkbookCommand } from "../state.ts";
import { FontFamilyBox, FontSizeBox } from "./font-boxes.tsx";
import { t } from "./messages.ts";

type ColorName = keyof RibbonState["lastColors"];

function remember(name: ColorName, color: string): void {
  ribbonStore.setState(({ lastColors }) => ({ lastColors: { ...lastColors, [name]: color } }));
}

function toggle(name: "bold" | "italic" | "underline" | "strike", ...keys: string[]): WorkbookCommand {
  const icon = name === "strike" ? "strikethrough" : name;
  return sends(name, { label: t[name], icon, keys, checked: (state) => state.selectionFormat?.[name] === true });
}

const formatCells = sends("format-cells", { label: t.formatCells, icon: "options" });

const applyFont: WorkbookCommand = {
  id: "font-color",
  label: t.fontColor,
  icon: "fontColor",
  enabled: hasSelection,
  run: ({ lastColors }) => sendCommand(`font-color:${lastColors.font}`),
};
const applyFill: WorkbookCommand = {
  id: "fill",
  label: t.fillColor,
  icon: "fill",
  enabled: hasSelection,
  run: ({ lastColors }) => sendCommand(`fill:${lastColors.fill}`),
};

const FontColorPopup: PopupContent = ({ close }) => (
  <ColorPicker
    value={useCommandState((state: RibbonState) => state.selectionFormat?.fontColor)}
    noneLabel={t.automatic()}
    onNone={() => {
      close();
      sendCommand("font-color:none");
    }}
    onPick={({ color }) => {
      close();
      remember("font", color);
      sendCommand(`font-color:${color}`);
    }}
  />
);

const FillPopup: PopupContent = ({ close }) => (
  <ColorPicker
    value={useCommandState((state: RibbonState) => state.selectionFormat?.fillColor)}
    noneLabel={t.noFill()}
    onNone={() => {
      close();
      sendCommand("fill:none");
    }}
    onPick={({ color }) => {
      close();
      remember("fill", color);
      sendCommand(`fill:${color}`);
    }}
  />
);

/** Drawn in the colour picked last. */
function border(kind: string, label: () => string, line = "thin"): WorkbookCommand {
  return {
    id: `border:${kind}:${line}`,
    label,
    enabled: hasSelection,
    run: ({ lastColors }) => sendCommand(`border:${kind}:${lastColors.border}:${line}`),
  };
}
const bottomBorder = border("bottom", t.bottomBorder);
const BORDERS = [
  bottomBorder,
  border("top", t.topBorder),
  border("left", t.leftBorder),
  border("right", t.rightBorder),
  "separator",
  border("none", t.noBorder),
  border("all", t.allBorders),
  border("outer", t.outerBorders),
  border("outer", t.thickOuterBorders, "thick"),
  border("inner", t.innerBorders),
  "separator",
  { ...formatCells, label: t.moreBorders },
] as const;

export const FONT_GROUP: RibbonGroup<RibbonState> = {
  id: "font",
  label: t.font,
  icon: "font",
  launcher: formatCells,
  items: [
    {
      kind: "rows",
      rows: [
        [
          { kind: "custom", component: FontFamilyBox },
          { kind: "custom", component: FontSizeBox },
          sends("font-larger", { label: t.larger, icon: "fontLarger" }),
          sends("font-smaller", { label: t.smaller, icon: "fontSmaller" }),
        ],
        [
          toggle("bold", "Mod+B"),
          toggle("italic", "Mod+I"),
          {
            kind: "split",
            command: toggle("underline", "Mod+U"),
            items: [
              sends("underline:on", { label: t.underline }),
              sends("underline:double", { label: t.doubleUnderline }),
            ],
          },
          toggle("strike"),
          "separator",
          { kind: "split", command: { ...bottomBorder, label: t.borders, icon: "borders" }, items: BORDERS },
          { kind: "split", command: applyFill, swatch: ({ lastColors }) => lastColors.fill, popup: FillPopup },
          { kind: "split", command: applyFont, swatch: ({ lastColors }) => lastColors.font, popup: FontColorPopup },
        ],
      ],
    },
  ],
};
