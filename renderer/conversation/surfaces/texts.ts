import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  yielded: ["完成当前操作后可继续编辑。", "Finish what lies over it to go on editing."],
  crashed: ["编辑器意外停止", "The editor has stopped unexpectedly"],
  crashedHint: ["你的修改仍然保留，恢复后可以继续编辑。", "Your changes are kept. Restore the editor to go on."],
  openElsewhere: ["默认应用打开", "Open in default app"],
  rebuild: ["恢复编辑器", "Restore the editor"],
  saveRecoveryCopy: ["另存副本…", "Save a copy…"],
  recoveryCopySaved: ["副本已保存", "The copy is saved"],
  recoveryFailed: ["未能恢复", "Recovery failed"],
});
