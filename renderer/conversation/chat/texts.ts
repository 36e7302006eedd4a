import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  sendFailed: ["发送失败", "The message was not sent"],
  arrived: ["上一条消息其实已经送达", "The message before has arrived after all"],
  arrivedText: ["如果仍要发送修改后的内容，请再发送一次。", "Send again if the agent is to get the new wording too."],
  delete: ["删除", "Delete"],
  deleteTitle: ["删除这轮对话？", "Delete this exchange?"],
  deleteText: [
    "这条提问和它的回复会一起删除，无法恢复，助手也不再记得它们。已生成的文件会保留。",
    "The question and its reply go for good, and the agent forgets them. Files that were made stay.",
  ],
  deleteLater: ["当前回复结束或停止后才能删除。", "That can be deleted once the reply has ended, or is stopped."],
  deleteFailed: ["未能删除", "Nothing was deleted"],
  deleteTeamTitle: ["删除这条团队消息？", "Delete this team message?"],
  deleteTeamText: ["它不再显示，也无法恢复。团队的回复会保留。", "It goes for good. The team's reply stays."],
  stopFailed: ["未能停止", "The turn was not stopped"],
});
