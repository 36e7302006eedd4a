import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  title: ["文档", "Documents"],
  description: [
    "在这里直接编辑演示文稿和工作簿，也可以在会话里请助手修改。",
    "Edit presentations and workbooks here, or ask the assistant to in a conversation.",
  ],
  newDeck: ["新建演示文稿", "New presentation"],
  newWorkbook: ["新建工作簿", "New workbook"],
  open: ["打开文件…", "Open a file…"],
  notMade: ["未能新建文档", "The document could not be made"],
  notOpened: ["未能打开文件", "The file could not be opened"],
  closed: ["文档已关闭", "The document is closed"],
  reclaimed: ["为节省内存，已自动保存并关闭。", "It was saved and closed to free memory."],
  died: ["编辑器意外停止", "The editor has stopped unexpectedly"],
  diedHint: ["重新打开后，可以找回未保存的修改。", "Open the document again to get back what wasn't saved."],
  savedUnasked: ["为节省内存，已自动保存并关闭“{name}”。", "“{name}” was saved and closed to free memory."],
  recovered: ["“{name}”已在“文档”中打开", "“{name}” is open under Documents"],
  view: ["查看", "View"],
  reopen: ["重新打开", "Open again"],
  recent: ["最近使用", "Recent"],
  threadGone: ["会话已删除", "Conversation deleted"],
  gone: ["文件已被移动或删除", "The file was moved or deleted"],
  noneSaved: ["还没有保存过的文档", "No saved documents yet"],
  noneSavedHint: ["新建的文档保存后会出现在这里，方便下次继续。", "A new document shows here once it is saved."],
  none: ["还没有打开过文档", "No documents yet"],
  noneHint: ["打开或新建的文档会出现在这里，方便下次继续。", "What you open or make shows here, to go on with."],
});
