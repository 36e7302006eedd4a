import { defineMessages, type MenuEntry, type RibbonItem, type RibbonTab } from "../../ui-kit/index.ts";
import { ARRANGE_GROUP } from "../arrange/index.ts";
import { allNodes, type EditorCommand, type EditorState, selectedNodes } from "../editor/index.ts";
import {
  availableFor,
  dashMenu,
  effectsMenu,
  isPicture,
  openEffectOptions,
  openFormatPane,
  outlineMenu,
  SIZE_GROUP,
  setPictureTransparency,
  targetsOf,
  weightMenu,
} from "../format/index.ts";
import { crop, removeCrop } from "./crop.ts";
import { changePicture, removeBackground } from "./replace-image.tsx";
import { selectedPicture } from "./selected-picture.ts";

const t = defineMessages({
  tab: ["图片格式", "Picture Format"],
  adjust: ["调整", "Adjust"],
  styles: ["图片样式", "Picture Styles"],
  transparency: ["透明度", "Transparency"],
  border: ["图片边框", "Picture Border"],
  effects: ["图片效果", "Picture Effects"],
});

const TRANSPARENCIES = [0, 15, 30, 50, 65, 80, 95].map(
  (percent): EditorCommand => ({
    id: `pictures.transparency.${percent}`,
    label: `${percent}%`,
    checked: (state) => Math.round(100 - (targetsOf(state, isPicture)[0]?.opacity ?? 1) * 100) === percent,
    run: () => setPictureTransparency(percent),
  }),
);

const transparencyMenu: RibbonItem<EditorState> = {
  kind: "menu",
  label: t.transparency,
  icon: "opacity",
  ...availableFor(isPicture),
  items: [...TRANSPARENCIES, "separator", openEffectOptions],
};

export const PICTURE_TAB: RibbonTab<EditorState> = {
  id: "picture",
  label: t.tab,
  when: (state) => allNodes(selectedNodes(state)).some(isPicture),
  groups: [
    { id: "adjust", label: t.adjust, icon: "magic", items: [removeBackground, transparencyMenu, changePicture] },
    {
      id: "styles",
      label: t.styles,
      icon: "image",
      launcher: openFormatPane,
      items: [
        { ...outlineMenu, label: t.border },
        { kind: "stack", items: [weightMenu, dashMenu, { ...effectsMenu, label: t.effects }] },
      ],
    },
    ARRANGE_GROUP,
    { ...SIZE_GROUP, items: [crop, removeCrop, ...SIZE_GROUP.items] },
  ],
};

export const PICTURE_ENTRIES: readonly MenuEntry<EditorState>[] = [crop, changePicture, removeBackground].map(
  (command) => ({
    ...command,
    hidden: (state) => !selectedPicture(state),
  }),
);
