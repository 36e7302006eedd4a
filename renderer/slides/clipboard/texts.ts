import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  clipboard: ["剪贴板", "Clipboard"],
  cut: ["剪切", "Cut"],
  copy: ["复制", "Copy"],
  paste: ["粘贴", "Paste"],
  selectFirst: ["请先选择对象或幻灯片。", "Select an object or a slide first."],
  ungroupFirst: ["对象在组合中，请先取消组合。", "The object is in a group. Ungroup it first."],
  notInMaster: ["母版视图中不可用。", "Not available in the master view."],
  keepOne: ["演示文稿至少要保留一张幻灯片。", "A presentation keeps at least one slide."],
  copiedSlides: ["已复制 {count} 张幻灯片", "Slides copied: {count}"],
  copiedElements: ["已复制 {count} 个对象", "Objects copied: {count}"],
  copiedCells: ["已复制 {count} 个单元格", "Cells copied: {count}"],
  notCopied: ["所选内容无法复制。", "The selection can't be copied."],
  nothingToPaste: ["剪贴板中没有可粘贴的内容", "The clipboard holds nothing to paste"],
  noSlideCopied: ["剪贴板中没有幻灯片，请先复制一张。", "The clipboard holds no slide. Copy one first."],
  pasteSlideAs: ["粘贴幻灯片", "Paste a slide"],
  appPasteOptions: ["粘贴选项", "Paste Options"],
  appPasteOptSource: ["保留源格式", "Keep Source Formatting"],
  appPasteOptTheme: ["使用目标主题", "Use Destination Theme"],
  appCtxPasteSlideAsPicture: ["粘贴为图片", "Paste as Picture"],
  onlyOneAsPicture: ["只有单张幻灯片可以粘贴为图片。", "Only a single slide can be pasted as a picture."],
  appStatusSlidePasteFailed: ["幻灯片粘贴失败", "The slide could not be pasted"],
  appStatusPasteOptionsExpired: [
    "文稿已有新的改动，无法再更改粘贴方式",
    "The presentation has changed since the paste",
  ],
});
