import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  opening: ["正在打开工作簿…", "Opening the workbook…"],
  cannotOpen: ["工作簿暂时无法打开", "The workbook can't be opened just now"],
  unreadable: [
    "文件可能已损坏或受密码保护，也可能正被其他程序使用。",
    "The file may be damaged, protected, or in use elsewhere.",
  ],
  controlLost: [
    "与编辑器的连接已中断，你的修改仍然保留。",
    "The connection to the editor is broken. Your changes are kept.",
  ],
  retry: ["重试", "Try again"],
  reopen: ["重新打开", "Open again"],
  released: ["工作簿已关闭", "The workbook is closed"],
  reclaimed: ["为节省内存，已自动保存并关闭。", "It was saved and closed to free memory."],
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
  refused: ["发送被拒绝，请在会话中查看错误后重试", "The message was refused. See the conversation, and try again."],
  unconfirmed: [
    "发送结果暂未确认，请先查看会话；本次请求不会重复发送",
    "It isn't known whether the message arrived. See the conversation; it will not be sent twice.",
  ],
  factCheck: ["请核查当前工作簿中的事实和数据。", "Please check the facts and figures in this workbook."],
});
