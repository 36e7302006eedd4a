import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  appRowHeight: ["行高", "Row Height"],
  appRowHeightLabel: ["行高（0 到 409.5 磅）", "Row height (0 to 409.5 points)"],
  appColWidth: ["列宽", "Column Width"],
  appColWidthLabel: ["列宽（0 到 255 个字符）", "Column width (0 to 255 characters)"],
  appEditLinkTitle: ["编辑链接", "Edit Link"],
  appInsertLinkTitle: ["插入链接", "Insert Link"],
  appLinkAddressLabel: ["地址", "Address"],
  appLinkPlaceholder: ["https://… 或 工作表!A1", "https://… or Sheet!A1"],
  appRemoveLink: ["删除链接", "Remove Link"],
  appRemoveDuplicates: ["删除重复值", "Remove Duplicates"],
  appRemoveDuplicatesNote: [
    "所有列都相同的行只保留第一行，其余行会从所选区域中删除。",
    "Of rows that are the same in every column, only the first stays in the selected range.",
  ],
  appMyDataHasHeaders: ["数据包含标题", "My data has headers"],
  textToColumns: ["分列", "Text to Columns"],
  delimiter: ["分隔符号", "Delimiter"],
  comma: ["逗号", "Comma"],
  tab: ["制表符", "Tab"],
  semicolon: ["分号", "Semicolon"],
  space: ["空格", "Space"],
  other: ["其他", "Other"],
  otherDelimiter: ["其他分隔符", "Other delimiter"],
});
