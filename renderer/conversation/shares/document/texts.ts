import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  payloadTitle: ["来自 Lumaro 的分享对话", "A conversation shared from Lumaro"],
  leftOut: ["此内容需要在 Lumaro 中查看", "This can only be seen in Lumaro"],
  me: ["我", "Me"],
  agent: ["助手", "Agent"],
  system: ["系统", "System"],
  files: ["文件：{names}", "Files: {names}"],
});
