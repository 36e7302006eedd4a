import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  appBridgeUnavailable: ["无法连接到程序，请重新打开这个窗口", "The program can't be reached. Open this window again"],
  appOpened: ["已打开 {name}", "Opened {name}"],
  appOpenedOld: [
    "已打开 {name}。这是旧版格式的文件：原文件不变，保存时会另存为新格式",
    "Opened {name}. Its format is an old one: the file stays as it is, and is saved in the new format",
  ],
  appOpenCanceled: ["已取消打开", "Nothing was opened"],
  appOpenFailed: ["无法打开工作簿", "The workbook could not be opened"],
  appCrossHighlightOn: ["已打开十字高亮", "Row and column are highlighted"],
  appCrossHighlightOff: ["已关闭十字高亮", "Row and column are no longer highlighted"],
  appFormulaBarShown: ["已显示编辑栏", "The formula bar is shown"],
  appFormulaBarHidden: ["已隐藏编辑栏", "The formula bar is hidden"],
  appCalcManualOn: ["已改为手动计算", "Formulas are calculated when you ask for it"],
  appCalcAutoOn: ["已改为自动计算", "Formulas are calculated automatically"],
  appRecalculated: ["已重新计算", "Recalculated"],
  untitled: ["未命名工作簿", "Untitled workbook"],
  unsaved: ["有未保存的更改", "Unsaved changes"],
  refusedEntry: ["此单元格不能输入这个内容", "This cell doesn't take that entry"],
  ok: ["确定", "OK"],
  opening: ["正在打开…", "Opening…"],
});
