import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  listTooLong: [
    "选项合计最多 {n} 个字符。更长的列表请先写入单元格，再引用这些单元格。",
    "The items take at most {n} characters together. Write a longer list into cells, and refer to these.",
  ],
  notCopied: [
    "什么都没有复制：公式还没算完，就换了工作簿。",
    "Nothing was copied: another workbook came before the formulas were computed.",
  ],
  unknownName: ["这个工作簿里没有名称“{name}”。", "This workbook has no name “{name}”."],
});
