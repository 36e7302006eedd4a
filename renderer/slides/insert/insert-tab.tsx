import { defineMessages, type RibbonTab, showDialog } from "../../ui-kit/index.ts";
import { canEditSlide, type EditorCommand, type EditorState } from "../editor/index.ts";
import { editLink } from "../links/index.ts";
import { captureScreen, insertPictureFile } from "../pictures/index.ts";
import { drawTextBox, shapeGallery } from "../shapes/index.ts";

const t = defineMessages({
  insert: ["插入", "Insert"],
  images: ["图像", "Images"],
  illustrations: ["插图", "Illustrations"],
  links: ["链接", "Links"],
  text: ["文本", "Text"],
  icons: ["图标", "Icons"],
  slideZoom: ["幻灯片缩放定位", "Slide Zoom"],
});

const insertIcon: EditorCommand = {
  id: "insert.icon",
  label: t.icons,
  icon: "icons",
  enabled: canEditSlide,
  async run() {
    const { IconDialog } = await import("./icon-dialog.tsx");
    await showDialog((close) => <IconDialog close={close} />);
  },
};

const insertSlideZoom: EditorCommand = {
  id: "insert.slideZoom",
  label: t.slideZoom,
  icon: "slide",
  enabled: canEditSlide,
  async run() {
    const { ZoomDialog } = await import("./zoom-dialog.tsx");
    await showDialog((close) => <ZoomDialog close={close} />);
  },
};

export const INSERT_TAB: RibbonTab<EditorState> = {
  id: "insert",
  label: t.insert,
  groups: [
    { id: "images", label: t.images, icon: "image", items: [insertPictureFile, captureScreen] },
    { id: "illustrations", label: t.illustrations, icon: "shapes", items: [shapeGallery, insertIcon] },
    { id: "links", label: t.links, icon: "link", items: [insertSlideZoom, editLink] },
    { id: "text", label: t.text, icon: "textBox", items: [drawTextBox] },
  ],
};
