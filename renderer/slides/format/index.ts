/** How shapes and pictures look: the Shape tab, the format pane, and colour pickers that know the theme. */
import { later } from "../../ui-kit/index.ts";

export { changeShapeAt } from "./change-shape.tsx";
export { setPictureTransparency } from "./effects.ts";
export { cmToPx, pxToCm } from "./lengths.ts";
export { LINE_WIDTHS_PT } from "./line-options.ts";
export { openEffectOptions, openFormatPane, openSizeOptions } from "./pane-state.ts";
export { effectsMenu } from "./ribbon/effects-menu.ts";
export { dashMenu, outlineMenu, weightMenu } from "./ribbon/paint-controls.tsx";
export { DRAWING_GROUP, SHAPE_TAB } from "./ribbon/shape-tab.ts";
export { SIZE_GROUP } from "./ribbon/size-group.tsx";
export { availableFor, isPicture, targetsOf } from "./targets.ts";
export { ANCHOR_NAMES, DIRECTION_NAMES } from "./text-frames.ts";
export {
  askThemeColors,
  newShapeColor,
  ThemeColorButton,
  ThemeColorPicker,
  useThemeColors,
} from "./theme-colors.tsx";

export const FormatPanel = later(async () => (await import("./pane/format-panel.tsx")).FormatPanel);
