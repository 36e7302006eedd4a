import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  share: ["分享", "Share"],
  pick: ["选择{label}", "Pick {label}"],
  notEnded: ["本组任务尚未结束，暂不可分享", "This task is still at work and can't be shared yet"],
});
