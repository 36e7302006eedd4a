import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  save: ["保存", "Save"],
  yielded: ["完成当前操作后可继续编辑。", "Finish what lies over it to go on editing."],
  crashed: ["编辑器意外停止", "The editor has stopped unexpectedly"],
  crashedHint: ["你的修改仍然保留，恢复后可以继续编辑。", "Your changes are kept. Restore the editor to go on."],
  openElsewhere: ["默认应用打开", "Open in default app"],
  rebuild: ["恢复编辑器", "Restore the editor"],
  saveRecoveryCopy: ["另存副本…", "Save a copy…"],
  recoveryCopySaved: ["副本已保存", "The copy is saved"],
  recoveryFailed: ["未能恢复", "Recovery failed"],
});

/** Texts for all kinds of editors. */
export const EDITOR_TEXTS = defineMessages({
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
  reclaimed: ["为节省内存，已自动保存并关闭。", "It was saved and closed to free memory."],
  refused: ["发送被拒绝，请在会话中查看错误后重试", "The message was refused. See the conversation, and try again."],
  unconfirmed: [
    "发送结果暂未确认，请先查看会话；本次请求不会重复发送",
    "It isn't known whether the message arrived. See the conversation; it will not be sent twice.",
  ],
});
