import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  picking: ["选择要分享的消息", "Pick the messages to share"],
  all: ["全选", "All"],
  loadingAll: ["正在加载更早的消息…", "Loading earlier messages…"],
  allFailed: ["更早的消息加载失败，请重试。", "Earlier messages failed to load. Try again."],
  count: ["已选择 {n} 条消息", "Picked: {n}"],
  none: ["勾选要分享的消息", "Tick the messages to share"],
  export: ["导出", "Export"],
  leave: ["退出分享", "Stop sharing"],
});
