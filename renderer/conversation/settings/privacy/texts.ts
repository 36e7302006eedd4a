import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  watermark: ["AI 生成标识", "Mark of AI"],
  watermarkText: ["导出的回复和会话会注明内容由 AI 生成", "Exported answers say that they were made by AI"],
  notModifiable: ["当前版本不允许修改此设置", "This edition doesn't let you change that"],
  tryAgain: ["请稍后重试", "Try again later"],

  improvement: ["数据用于帮助模型改进效果", "Help to improve models"],
  improvementText: [
    "开启后，使用数据会发送给服务提供方，可随时关闭",
    "Sends data on your use to the provider. You can turn it off at any time.",
  ],
  turnOnFailed: ["开启失败", "It could not be turned on"],
  turnOffFailed: ["关闭失败", "It could not be turned off"],
  loginNeeded: [
    "登录状态已失效，请重新登录后开启「数据用于帮助模型改进效果」",
    "Your login has ended. Log in again, then turn it on.",
  ],
  loginNeededOff: [
    "登录状态已失效，请重新登录后关闭「数据用于帮助模型改进效果」",
    "Your login has ended. Log in again, then turn it off.",
  ],
  unavailable: [
    "服务暂时不可用，未能开启「数据用于帮助模型改进效果」，请稍后重试",
    "The service can't be reached, so it was not turned on. Try again later.",
  ],
  unavailableOff: [
    "服务暂时不可用，未能关闭「数据用于帮助模型改进效果」，请稍后重试",
    "The service can't be reached, so it was not turned off. Try again later.",
  ],

  evolution: ["根据评价改进回答", "Learning from your ratings"],
  evolutionText: ["助手根据你对回复的评价调整之后的回答", "Agents adapt to what you think of their answers"],
  off: ["关闭", "Off"],
  offText: ["评价只作记录，不影响回答", "Your ratings are only kept"],
  thread: ["仅当前会话", "Within a thread"],
  threadText: ["评价只影响同一会话中之后的回答", "They guide later answers of the same thread"],
  everywhere: ["所有会话", "In all threads"],
  everywhereText: [
    "评价影响同一助手在所有会话中的回答，会话间会共享你写下的理由",
    "They guide that agent's answers everywhere, which makes your reasons known there too",
  ],
  evolutionFailed: ["更新全局自演进策略失败: {status}", "The setting could not be changed: {status}"],
});
