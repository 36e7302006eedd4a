import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  exportReport: ["导出", "Export"],
  cannotOpenDeck: ["演示文稿暂时无法打开", "The presentation can't be opened yet"],
  deckNotReady: ["文件所属会话或路径尚未就绪，请稍后重试。", "Its thread or path isn't ready. Try again in a moment."],
  findingAttachment: ["正在查找附件…", "Looking for the attachment…"],
  attachmentGone: ["附件所在消息暂不可用", "The attachment's message is not available"],
});
