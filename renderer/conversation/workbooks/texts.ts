import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  opening: ["正在打开工作簿…", "Opening the workbook…"],
  cannotOpen: ["工作簿暂时无法打开", "The workbook can't be opened just now"],
  released: ["工作簿已关闭", "The workbook is closed"],
  unavailable: [
    "Excel 编辑器不可用，请关闭后重新打开工作簿。",
    "The editor is not available. Close the workbook, and open it again.",
  ],
  busy: [
    "Excel 工作簿正在关闭或恢复中，请稍后重试。",
    "The workbook is just being closed or restored. Try again in a moment.",
  ],
  switchedWhileOpening: [
    "Excel 编辑器页面已切换，请重新打开。",
    "The editor has gone meanwhile. Open the workbook again.",
  ],
  notBound: ["Excel 会话校验失败", "The workbook could not be tied to this conversation."],
  notAttested: ["Excel 文件授权失败（{status}）", "The workbook could not be admitted ({status})"],
  closeFailed: ["未能关闭工作簿", "The workbook could not be closed"],

  switched: ["工作簿已关闭或切换，请重新点击核查", "The workbook was closed or switched. Ask for the check again."],
  factCheck: ["请核查当前工作簿中的事实和数据。", "Please check the facts and figures in this workbook."],
});
