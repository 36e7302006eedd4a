/** The ribbon's controls for fill and outline. They show what the first of the selected elements has. */
import { defineMessages, PopupCommand, type PopupContent, type RibbonItem } from "../../../ui-kit/index.ts";
import { type EditorCommand, type EditorState, reportFailure, useEditor } from "../../editor/index.ts";
import { changeFill, fillWithColor, fillWithPicture } from "../fill.ts";
import { mainColor } from "../gradient.ts";
import { outlineInColor, queueLineChange, removeLine } from "../line.ts";
import { DASHES, LINE_WIDTHS_PT } from "../line-options.ts";
import { lineStyleOf } from "../line-style.ts";
import { openFillOptions, openLineOptions } from "../pane-state.ts";
import { availableFor, isFillable, isFormattable, targetsOf } from "../targets.ts";
import { t as shared } from "../texts.ts";
import { ThemeColorPicker } from "../theme-colors.tsx";
import { opaque } from "../transparency.ts";

const t = defineMessages({
  shapeFill: ["形状填充", "Shape Fill"],
  shapeOutline: ["形状轮廓", "Shape Outline"],
  noOutline: ["无轮廓", "No outline"],
  picture: ["图片…", "Picture…"],
  weight: ["粗细", "Weight"],
});

const strokeOf = (state: EditorState) => targetsOf(state, isFormattable)[0]?.stroke;

function outlineColorOf(state: EditorState): string | undefined {
  const stroke = strokeOf(state);
  return stroke && opaque(stroke.color);
}

function fillColorOf(state: EditorState): string | undefined {
  const [shape] = targetsOf(state, isFillable);
  const color = shape && mainColor(shape.fill);
  return color && opaque(color);
}

const pictureFill: EditorCommand = {
  id: "format.pictureFill",
  label: t.picture,
  icon: "image",
  ...availableFor(isFillable),
  run: () => fillWithPicture("stretch"),
};

const FillPopup: PopupContent = ({ close }) => {
  const apply = (edit: () => Promise<void>) => {
    close();
    edit().catch(reportFailure);
  };
  return (
    <>
      <ThemeColorPicker
        value={useEditor(fillColorOf)}
        noneLabel={shared.noFill()}
        onPick={({ color }) => apply(() => fillWithColor(color))}
        onNone={() => apply(() => changeFill(() => "none"))}
      />
      <PopupCommand command={pictureFill} close={close} />
      <PopupCommand command={openFillOptions} close={close} />
    </>
  );
};

const OutlinePopup: PopupContent = ({ close }) => (
  <>
    <ThemeColorPicker
      value={useEditor(outlineColorOf)}
      noneLabel={t.noOutline()}
      onPick={({ color }) => {
        close();
        void outlineInColor(color);
      }}
      onNone={() => {
        close();
        removeLine().catch(reportFailure);
      }}
    />
    <PopupCommand command={openLineOptions} close={close} />
  </>
);

const WEIGHTS = LINE_WIDTHS_PT.map(
  (widthPt): EditorCommand => ({
    id: `format.weight.${widthPt}`,
    label: () => shared.points({ n: widthPt }),
    checked: (state) => strokeOf(state)?.widthPt === widthPt,
    run: () => queueLineChange({ widthPt }, { atOnce: true }),
  }),
);

const DASH_COMMANDS = Object.entries(DASHES).map(
  ([dash, label]): EditorCommand => ({
    id: `format.dash.${dash}`,
    label,
    checked: (state) => lineStyleOf(strokeOf(state)).dash === dash,
    run: () => queueLineChange({ dash }, { atOnce: true }),
  }),
);

export const fillMenu: RibbonItem<EditorState> = {
  kind: "menu",
  label: t.shapeFill,
  icon: "fill",
  ...availableFor(isFillable, { inMaster: true }),
  swatch: fillColorOf,
  popup: FillPopup,
};

export const outlineMenu = {
  kind: "menu",
  label: t.shapeOutline,
  icon: "stroke",
  ...availableFor(isFormattable, { inMaster: true }),
  swatch: outlineColorOf,
  popup: OutlinePopup,
} as const satisfies RibbonItem<EditorState>;

export const weightMenu: RibbonItem<EditorState> = {
  kind: "menu",
  label: t.weight,
  icon: "lineWeight",
  ...availableFor(isFormattable, { inMaster: true }),
  items: [...WEIGHTS, "separator", openLineOptions],
};

export const dashMenu: RibbonItem<EditorState> = {
  kind: "menu",
  label: shared.dash,
  icon: "lineDash",
  ...availableFor(isFormattable),
  items: [...DASH_COMMANDS, "separator", openLineOptions],
};
