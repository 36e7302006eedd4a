import { type PopupContent, type RibbonGroup, useCommandState, usePerform } from "../../../ui-kit/index.ts";
import type { EditorCommand, EditorState } from "../../editor/index.ts";
import { ThemeColorPicker } from "../../format/index.ts";
import { steppedSize } from "../model/formatting.ts";
import { refreshCommands } from "../typing.ts";
import { changeFont } from "./apply.ts";
import { FontFamilyBox, FontSizeBox } from "./font-boxes.tsx";
import { ON_TEXT, textSummary } from "./selected-text.ts";
import { t } from "./texts.ts";

function toggle(flag: "bold" | "italic" | "underline" | "strike", ...keys: string[]): EditorCommand {
  const checked = (state: EditorState) => textSummary(state)[flag] === true;
  const icon = flag === "strike" ? "strikethrough" : flag;
  return {
    ...ON_TEXT,
    id: `text.${flag}`,
    label: t[flag],
    icon,
    keys,
    checked,
    run: (state) => changeFont(state, { [flag]: !checked(state) }),
  };
}

/** Builds the command for superscript or subscript. `baseline` is in percent of the font size. */
function shift(name: "superscript" | "subscript", baseline: number, ...keys: string[]): EditorCommand {
  const checked = (state: EditorState) => textSummary(state).raised === Math.sign(baseline);
  const run = (state: EditorState) => changeFont(state, { baseline: checked(state) ? 0 : baseline });
  return { ...ON_TEXT, id: `text.${name}`, label: t[name], icon: name, keys, checked, run };
}

function resize(name: "larger" | "smaller", step: 1 | -1, ...keys: string[]): EditorCommand {
  return {
    ...ON_TEXT,
    id: `text.${name}`,
    label: t[name],
    icon: step > 0 ? "fontLarger" : "fontSmaller",
    keys,
    run: (state) => changeFont(state, ({ fontSize }) => ({ fontSize: steppedSize(fontSize, step) })),
  };
}

const clear: EditorCommand = {
  ...ON_TEXT,
  id: "text.clear",
  label: t.clear,
  icon: "clearFormatting",
  keys: ["Mod+Space"],
  run: (state) => changeFont(state, "clear"),
};

let lastColor = "#C00000";

const applyColor: EditorCommand = {
  ...ON_TEXT,
  id: "text.color",
  label: t.color,
  icon: "fontColor",
  run: (state) => changeFont(state, { color: lastColor }),
};

const ColorPopup: PopupContent = ({ close }) => {
  const perform = usePerform<EditorState>();
  return (
    <ThemeColorPicker
      value={useCommandState((state: EditorState) => textSummary(state).color)}
      onPick={({ color }) => {
        close();
        lastColor = color;
        refreshCommands();
        perform(applyColor.run);
      }}
    />
  );
};

export const FONT_GROUP: RibbonGroup<EditorState> = {
  id: "font",
  label: t.font,
  icon: "font",
  items: [
    {
      kind: "rows",
      rows: [
        [
          { kind: "custom", component: FontFamilyBox },
          { kind: "custom", component: FontSizeBox },
          resize("larger", 1, "Mod+Shift+.", "Mod+]"),
          resize("smaller", -1, "Mod+Shift+,", "Mod+["),
        ],
        [
          toggle("bold", "Mod+B"),
          toggle("italic", "Mod+I"),
          toggle("underline", "Mod+U"),
          toggle("strike"),
          shift("superscript", 30, "Mod+Shift+=", "Mod+."),
          shift("subscript", -25, "Mod+=", "Mod+,"),
          "separator",
          { kind: "split", command: applyColor, swatch: () => lastColor, popup: ColorPopup },
          clear,
        ],
      ],
    },
  ],
};
