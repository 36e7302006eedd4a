import { defineMessages } from "../../../../ui-kit/index.ts";

export const t = defineMessages({
  view: ["记忆库", "Memory"],
  library: ["记忆", "Memories"],
  governance: ["整理", "Tidying up"],
  extraction: ["从对话中记忆", "Learn from conversations"],
  extractionText: [
    "助手会记住你的偏好和工作习惯，保存在云端",
    "Agents remember your preferences and habits, in the cloud",
  ],
  governing: ["自动整理", "Tidy up by itself"],
  governingText: [
    "定期合并重复的记忆，清除过时的内容",
    "Now and then repetitions are merged, and what is outdated is dropped",
  ],
  governedAt: ["上次整理：{time}", "Last tidied up: {time}"],
  neverGoverned: ["尚未整理", "Not tidied up yet"],
  update: ["更新记忆", "Update"],
  updateTitle: ["最近对话", "The latest conversations"],
  updatedAt: ["上次更新：{time}", "Last updated: {time}"],
  neverUpdated: ["尚未更新", "Not updated yet"],
  updating: ["正在从最近的对话中更新记忆…", "Learning from the latest conversations…"],
  updated: ["记忆更新成功", "The memory is up to date"],
  updateFailed: ["记忆更新失败", "The memory could not be updated"],
  updateUnclear: ["暂时无法确认记忆是否更新完成", "It is not clear whether the memory was updated"],
  retry: ["重试", "Try again"],
  loadFailed: ["记忆库加载失败", "The memory could not be loaded"],
  forget: ["删除这条记忆", "Forget this"],
  forgetFailed: ["删除失败", "It could not be forgotten"],
  none: ["还没有记忆", "Nothing is remembered yet"],
  noneText: ["助手从对话中记住的内容会显示在这里。", "What agents remember of your conversations appears here."],
  hint: [
    "这里是助手记住的内容。你可以随时更新，或删除不想保留的记忆。",
    "This is what agents remember. You can update it at any time, and delete what should not stay.",
  ],
  governanceDone: ["记忆治理完成", "The memory has been tidied up"],
  governanceDoneText: ["治理已完成，请前往「设置-记忆库」中查看", "See Settings, Memory"],
});
