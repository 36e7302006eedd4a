import { defineMessages } from "../renderer/ui-kit/index.ts";

export const t = defineMessages({
  open: ["打开 Lumaro 窗口", "Open the Lumaro window"],
  hide: ["隐藏宠物直到下次重启 Lumaro", "Hide the pet until Lumaro restarts"],
  disable: ["停用宠物", "Switch the pet off"],
  working: ["正在处理任务", "At work"],
  progress: ["正在处理任务 {done}/{total}", "At work, {done} of {total} done"],
  waiting: ["等待你的回答", "Waiting for your answer"],
  results: ["任务执行（{n}）", "Tasks ({n})"],
  openThread: ["打开会话：{title}", "Open the thread: {title}"],
  openFile: ["打开文件：", "Open the file:"],
  dismiss: ["关闭任务浮窗", "Close the results"],
  expand: ["展开任务列表", "Show all tasks"],
  collapse: ["收起任务列表", "Show fewer tasks"],
  clear: ["全部删除", "Clear all"],
  completed: ["已完成", "Completed"],
  failed: ["出错", "Failed"],
  asks: ["{name}想请你确认", "{name} has a question"],
  answerThere: ["打开会话查看", "Open the thread"],
  later: ["稍后回答", "Answer later"],
});
