import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  reconnecting: ["与本地服务的连接已断开，正在重新连接…", "The local service was lost. Reconnecting..."],
  gaveUp: [
    "本地服务已停止，且未能自动恢复。请重新启动 Lumaro。",
    "The local service has stopped for good. Restart Lumaro.",
  ],
  restart: ["重新启动", "Restart"],
  diskLow: [
    "磁盘空间不足，会话和文件可能无法保存。请清理磁盘。",
    "The disk is nearly full: threads and files may not be saved.",
  ],
  outdated: [
    "页面与本地服务的版本不一致，请重新加载。",
    "The page and the local service differ in version. Reload the page.",
  ],
  reload: ["重新加载", "Reload"],
  errorTitle: ["页面出错了", "Something went wrong"],
  errorText: ["已发送的消息都已保存。重新加载后即可继续。", "Every message that was sent is saved. Reload to go on."],
  notFoundTitle: ["找不到这个页面", "There is no such page"],
  notFoundText: ["链接可能已经失效。", "The link may be out of date."],
  home: ["返回首页", "Go to the home page"],
});
