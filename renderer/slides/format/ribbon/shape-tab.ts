/** The Shape tab, and its most used controls as a group of the Home tab. */
import { defineMessages, type RibbonGroup, type RibbonTab } from "../../../ui-kit/index.ts";
import { ARRANGE_GROUP, arrangeMenu } from "../../arrange/index.ts";
import { allNodes, type EditorState, isShape, selectedNodes } from "../../editor/index.ts";
import { drawTextBox, shapeGallery } from "../../shapes/index.ts";
import { changeShape } from "../change-shape.tsx";
import { openFormatPane } from "../pane-state.ts";
import { effectsMenu } from "./effects-menu.ts";
import { dashMenu, fillMenu, outlineMenu, weightMenu } from "./paint-controls.tsx";
import { SIZE_GROUP } from "./size-group.tsx";

const t = defineMessages({
  tab: ["形状格式", "Shape Format"],
  drawing: ["绘图", "Drawing"],
  insertShapes: ["插入形状", "Insert Shapes"],
  styles: ["形状样式", "Shape Styles"],
});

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
