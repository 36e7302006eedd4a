import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  slideText: ["幻灯片文字", "Slide text"],
  opening: ["正在打开文字", "Opening the text"],
  editText: ["编辑文字", "Edit text"],
  selectText: ["请先选择文字或含有文字的对象", "Select text, or something that holds text"],
  nextText: ["下一处文字", "Next Text"],
  notInMaster: ["母版视图中不能进行此操作", "This can't be done in the master view"],
  ungroupFirst: ["请先取消组合，再编辑这里的文字", "Ungroup first to edit this text"],
  inDiagram: ["这个图形里的文字不能在这里编辑", "Text in this graphic can't be edited here"],
  isEquation: ["公式不能在这里编辑", "Equations can't be edited here"],
  notWritten: ["文字未能写入文稿", "The text could not be written to the presentation"],
  keptElsewhere: [
    "你正在输入的对象已被删除，文字保留在新的文本框中",
    "What you were typing in was deleted. Your text is now in a text box of its own",
  ],
  noNewRow: ["含有合并单元格的表格不能在这里插入行", "A row can't be added here, because cells are merged"],
});
