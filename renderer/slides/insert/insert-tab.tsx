import { defineMessages, keysAwaiting, type RibbonTab, showDialog } from "../../ui-kit/index.ts";
import { insertChart } from "../charts/index.ts";
import { canEditSlide, type EditorCommand, type EditorState, ON_SLIDE } from "../editor/index.ts";
import { editLink } from "../links/index.ts";
import { captureScreen, insertAudio, insertPictureFile, insertVideo, recordScreen } from "../pictures/index.ts";
import { drawTextBox, shapeGallery } from "../shapes/index.ts";
import { insertTableMenu } from "../tables/index.ts";
import { editHeaderFooter } from "./header-footer.tsx";

const t = defineMessages({
  insert: ["插入", "Insert"],
  tables: ["表格", "Tables"],
  images: ["图像", "Images"],
  illustrations: ["插图", "Illustrations"],
  media: ["媒体", "Media"],
  links: ["链接", "Links"],
  text: ["文本", "Text"],
  icons: ["图标", "Icons"],
  slideZoom: ["幻灯片缩放定位", "Slide Zoom"],
  noOtherSlide: ["还没有其他幻灯片可供跳转", "There is no other slide to go to"],
});

const insertIcon: EditorCommand = {
  id: "insert.icon",
  label: t.icons,
  icon: "icons",
  ...ON_SLIDE,
  async run() {
    const { IconDialog } = await keysAwaiting(import("./icon-dialog.tsx"));
    await showDialog((close) => <IconDialog close={close} />);
  },
};

const insertSlideZoom: EditorCommand = {
  id: "insert.slideZoom",
  label: t.slideZoom,
  icon: "slide",
  enabled: (state) => canEditSlide(state) && state.slides.length > 1,
  whyUnavailable: (state) => (canEditSlide(state) ? t.noOtherSlide() : ON_SLIDE.whyUnavailable(state)),
  async run() {
    const { ZoomDialog } = await keysAwaiting(import("./zoom-dialog.tsx"));
    await showDialog((close) => <ZoomDialog close={close} />);
  },
};

export const INSERT_TAB: RibbonTab<EditorState> = {
  id: "insert",
  label: t.insert,
  groups: [
    { id: "tables", label: t.tables, icon: "table", items: [insertTableMenu] },
    { id: "images", label: t.images, icon: "image", items: [insertPictureFile, captureScreen] },
    { id: "illustrations", label: t.illustrations, icon: "shapes", items: [shapeGallery, insertIcon, insertChart] },
    { id: "media", label: t.media, icon: "video", items: [insertVideo, insertAudio, recordScreen] },
    { id: "links", label: t.links, icon: "link", items: [insertSlideZoom, editLink] },
    { id: "text", label: t.text, icon: "textBox", items: [drawTextBox, editHeaderFooter] },
  ],
};
