import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  chooseDeck: ["选择演示文稿文件", "Choose a presentation"],
  selected: ["第 {page} 页，已选 {n} 个对象", "{n} selected on slide {page}"],
  forgetSelection: ["不针对所选对象", "Not about the selection"],
  deckOfMessage: ["消息所指的演示文稿：{name}", "The message is about: {name}"],
  opening: ["正在打开演示文稿…", "Opening the presentation…"],
  cannotOpen: ["演示文稿暂时无法打开", "The presentation can't be opened just now"],
  threadNotReady: [
    "文件所属会话尚未就绪，请稍后重试。",
    "The file's conversation isn't ready yet. Try again in a moment.",
  ],
  gone: [
    "文件可能已被移动、改名或删除，请在“文档”中重新打开。",
    "The file may have been moved, renamed or deleted. Open it again under Documents.",
  ],
  released: ["演示文稿已关闭", "The presentation is closed"],
  notStarted: [
    "编辑器未能打开它，文件可能已损坏，或内容过多。",
    "The editor could not open it. The file may be damaged, or hold too much.",
  ],
  restoreCopy: ["恢复原稿", "Restore the base copy"],

  stillInUse: ["文稿仍有任务", "A task is still using the presentation"],
  closeAfterTask: ["任务完成后可关闭此页签。", "This tab can be closed when the task is done."],
  notClosed: [
    "当前演示文稿尚未安全关闭，请稍后重试。",
    "The presentation could not be closed safely. Try again later.",
  ],
  keptForNextStart: [
    "未保存的更改已保留，下次启动时可以导出。",
    "The unsaved changes are kept, and can be exported at the next start.",
  ],
  closeFailed: ["未能关闭演示文稿", "The presentation could not be closed"],

  uploading: ["附件上传中", "The attachment is being uploaded"],
  viewAfterUpload: ["上传完成后可以查看。", "It can be viewed when that is done."],
  ambiguousCopy: ["底稿无法唯一定位", "There are several base copies"],
  openFromCard: ["请从对应初始化卡打开所需底稿。", "Open the one you need from its card."],
  onlyPptx: ["仅支持 .pptx 文件", "Only .pptx files are supported"],
  emptyFile: ["文件为空", "The file is empty"],
  tooLarge: ["文件不能超过 100 MB", "The file must not exceed 100 MB"],
  notDrawn: ["网页未能显示，请稍后重试。", "The pages could not be drawn. Try again later."],
  pagesLeftBlank: [
    "第 {pages} 页未能转换，在新演示文稿中是空白页。",
    "Slide {pages} could not be taken over, and is blank in the new presentation.",
  ],
  coWrite: ["上传演示文稿，与 AI 一起修改", "Upload a presentation to work on with AI"],
  coWriteFailed: ["未能创建共创会话", "The conversation could not be started"],

  saveUnconfirmed: ["文件已保存，修改基线尚未确认", "The file is saved, but the save is not confirmed"],
  saveUnconfirmedHint: [
    "请重试确认，未确认前继续使用上一次已确认的修改文件。",
    "Confirm it again. Until then the last confirmed file stays in use.",
  ],
  confirmAgain: ["重试确认", "Confirm again"],
  otherThreadConfirmed: ["保存确认会话不匹配", "The confirmation names another conversation"],

  translate: ["翻译所选页面", "Translate the selected pages"],
  translatePage: [
    "把当前页的所有文本翻译成{language}：直接替换原文，保持版式和配色。",
    "Translate all text on the current page into {language}. Replace the original, and keep the layout and colours.",
  ],
  translatePages: [
    "把选中的 {n} 页的所有文本翻译成{language}：直接替换原文，保持版式和配色。",
    "Translate all text on the {n} selected pages into {language}. Replace the original, and keep the layout and colours.",
  ],
  english: ["英语", "English"],
  simplifiedChinese: ["简体中文", "Simplified Chinese"],
  traditionalChinese: ["繁体中文", "Traditional Chinese"],
  japanese: ["日语", "Japanese"],
  korean: ["韩语", "Korean"],
  french: ["法语", "French"],
  german: ["德语", "German"],
  spanish: ["西班牙语", "Spanish"],

  switched: [
    "文稿已关闭或切换，请重新点击翻译",
    "The presentation was closed or switched. Ask for the translation again.",
  ],
  factCheck: ["请核查当前演示文稿中的事实和数据。", "Please check the facts and figures in this presentation."],

  untitled: ["演示文稿", "Presentation"],
});
