/** The Shape tab, and its most used controls as a group of the Home tab. */
import { defineMessages, type RibbonGallery, type RibbonGroup, type RibbonTab } from "../../../ui-kit/index.ts";
import { ARRANGE_GROUP, arrangeMenu } from "../../arrange/index.ts";
import { allNodes, api, type EditorState, isShape, selectedNodes } from "../../editor/index.ts";
import { drawTextBox, PRESET_SECTIONS, SHAPE_GRID, shapeGallery } from "../../shapes/index.ts";
import { openFormatPane } from "../pane-state.ts";
import { availableFor, editTargets, isFillable, targetsOf } from "../targets.ts";
import { effectsMenu } from "./effects-menu.ts";
import { dashMenu, fillMenu, outlineMenu, weightMenu } from "./paint-controls.tsx";
import { SIZE_GROUP } from "./size-group.tsx";

const t = defineMessages({
  tab: ["形状格式", "Shape Format"],
  drawing: ["绘图", "Drawing"],
  insertShapes: ["插入形状", "Insert Shapes"],
  styles: ["形状样式", "Shape Styles"],
  changeShape: ["更改形状", "Change Shape"],
});

const changeShape: RibbonGallery<EditorState> = {
  kind: "gallery",
  label: t.changeShape,
  icon: "freeform",
  ...availableFor(isFillable),
  ...SHAPE_GRID,
  sections: () => PRESET_SECTIONS,
  selected: (state) => targetsOf(state, isFillable)[0]?.presetGeometry,
  pick: (prst) => editTargets(isFillable, (address) => api.changeShape({ ...address, prst })),
};

export const DRAWING_GROUP: RibbonGroup<EditorState> = {
  id: "drawing",
  label: t.drawing,
  icon: "shapes",
  launcher: openFormatPane,
  items: [shapeGallery, arrangeMenu, { kind: "stack", items: [fillMenu, outlineMenu, effectsMenu] }],
};

export const SHAPE_TAB: RibbonTab<EditorState> = {
  id: "shape",
  label: t.tab,
  when: (state) => allNodes(selectedNodes(state)).some(isShape),
  groups: [
    {
      id: "insertShapes",
      label: t.insertShapes,
      icon: "shapes",
      items: [{ ...shapeGallery, inline: 16 }, drawTextBox, changeShape],
    },
    {
      id: "styles",
      label: t.styles,
      icon: "fill",
      launcher: openFormatPane,
      items: [fillMenu, outlineMenu, { kind: "stack", items: [weightMenu, dashMenu, effectsMenu] }],
    },
    ARRANGE_GROUP,
    SIZE_GROUP,
  ],
};
