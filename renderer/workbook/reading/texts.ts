import { defineMessages } from "../../ui-kit/index.ts";

export const readingTexts = defineMessages({
  appListComing: ["列表还在读取，读完后继续…", "The list is still being read. This goes on after that…"],
  appRestUnread: [
    "无法读取工作簿的其余内容，请重新打开文件",
    "The rest of the workbook could not be read. Open the file again",
  ],
  resultsComing: ["公式还在计算，算完后继续…", "Formulas are still being calculated. This goes on after that…"],
  appRangeTooManyCells: [
    "{range} 的单元格太多，一次最多 {max} 个",
    "{range} has too many cells. At most {max} can be used at once",
  ],
  appSheetStillIndexing: ["工作表还在读取，请稍后再试", "The sheet is still being read. Try again in a moment"],
});
