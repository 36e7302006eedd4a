import { defineMessages } from "../../../ui-kit/index.ts";

/** What commands answer. */
export const t = defineMessages({
  appWorkbookNotReady: ["工作簿还没有准备好，请稍后再试。", "The workbook isn't ready yet. Try again in a moment."],
  appSelectCellFirst: ["请先选择一个单元格。", "Select a cell first."],
  appProtectionNeedsFile: [
    "请先打开一个工作簿文件，再更改保护。",
    "Open a workbook file before changing its protection.",
  ],
  appRangeTooManyCells: ["所选单元格太多，一次最多 {max} 个。", "Too many cells are selected. The limit is {max}."],
  appSetFormulaFailed: ["无法写入公式。", "The formula could not be written."],
  appFormulaStartsEquals: ["公式要以“=”开头。", 'A formula starts with "=".'],
  appUnbalancedParens: ["公式中的括号不成对。", "The formula's parentheses don't match."],
  appFormulaSet: ["公式已写入 {cell}。", "The formula is in {cell}."],
  appRemoveDuplicatesNone: ["没有找到重复的行。", "No duplicate rows were found."],
  appRemoveDuplicatesDone: [
    "删除了 {removed} 行重复内容，保留 {kept} 行。",
    "Removed {removed} duplicate rows and kept {kept}.",
  ],
  appLinkNeedsFile: ["请先打开一个工作簿文件，再添加链接。", "Open a workbook file before adding links."],
  appLinkInvalid: [
    "链接要写成网址（https://…）或工作表里的位置（工作表!A1）。",
    "A link is a web address (https://…) or a place in a sheet (Sheet!A1).",
  ],
  factCheckSending: ["正在发送到会话…", "Sending it to the conversation…"],
  factCheckSent: ["已请会话中的专家核查。", "The conversation's experts are checking it."],
  factCheckFailed: ["暂时无法发起核查", "The check can't be asked for just now."],
  noOtherNotes: ["这张工作表没有其他批注。", "There are no other notes on this sheet."],
  protectionHasPassword: [
    "文件设有保护密码，无法在这里更改。",
    "The file's protection has a password and can't be changed here.",
  ],
  sheetIsProtected: [
    "工作表已受保护，只有未锁定的单元格可以更改。",
    "The sheet is protected. Only its unlocked cells can be changed.",
  ],
  sheetIsOpen: ["工作表不再受保护。", "The sheet is no longer protected."],
  structureIsLocked: [
    "工作簿结构已受保护，工作表不能添加、删除、重命名或移动。",
    "The workbook's structure is protected. Sheets can't be added, deleted, renamed or moved.",
  ],
  structureIsOpen: ["工作簿结构不再受保护。", "The workbook's structure is no longer protected."],
  selectRangeFirst: ["请先选择要处理的数据区域。", "Select the data first."],
  splitOneColumn: ["一次只能分列一列，请只选择一列。", "Select cells of one column only."],
});
