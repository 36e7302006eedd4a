import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  slides: ["幻灯片", "Slides"],
  slide: ["幻灯片 {n}", "Slide {n}"],
  width: ["缩略图窗格宽度", "Width of the slide strip"],
  hidden: ["已隐藏，放映时跳过", "Hidden in the show"],
  transition: ["有切换效果", "Has a transition"],
  masters: ["母版和版式", "Masters and layouts"],
  master: ["幻灯片母版", "Slide Master"],
});
