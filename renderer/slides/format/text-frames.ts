/** How a text can be placed in its frame. */
import { defineMessages } from "../../ui-kit/index.ts";

export const ANCHOR_NAMES = defineMessages({
  top: ["顶端对齐", "Top"],
  middle: ["中部对齐", "Middle"],
  bottom: ["底端对齐", "Bottom"],
});

export const DIRECTION_NAMES = defineMessages({
  horz: ["横排", "Horizontal"],
  eaVert: ["竖排", "Vertical"],
  vert: ["所有文字旋转 90°", "Rotate all text 90°"],
  vert270: ["所有文字旋转 270°", "Rotate all text 270°"],
  wordArtVert: ["堆积", "Stacked"],
});
