import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  export: ["导出", "Export"],
  html: ["导出为网页", "Export as a web page"],
  exportingHtml: ["正在导出网页…", "Exporting as a web page…"],
  docx: ["导出为 Word", "Export as Word"],
  exportingDocx: ["正在导出 Word…", "Exporting as Word…"],
  pdf: ["导出为 PDF", "Export as PDF"],
  exportingPdf: ["正在导出 PDF…", "Exporting as PDF…"],
  md: ["导出为 Markdown", "Export as Markdown"],
  exportingMd: ["正在导出 Markdown…", "Exporting as Markdown…"],
  exported: ["已导出", "Exported"],
  open: ["打开", "Open"],
  notOpened: ["未能打开文件", "The file could not be opened"],
  exportFailed: ["导出失败", "Not exported"],
  notExported: ["文件没有保存，请重试或换一个位置。", "Nothing was saved. Try again, or another place."],
});
