import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  editing: ["编辑", "Editing"],
  find: ["查找", "Find"],
  replace: ["替换", "Replace"],
  findAndReplace: ["查找和替换", "Find and replace"],
  findWhat: ["查找内容", "Find what"],
  replaceWith: ["替换为", "Replace with"],
  replaceAll: ["全部替换", "Replace all"],
  matchCase: ["区分大小写", "Match case"],
  previous: ["上一个", "Previous"],
  next: ["下一个", "Next"],
  close: ["关闭查找", "Close find"],
  noMatches: ["无结果", "No results"],
  count: ["{count} 处", "{count} found"],
  replaced: ["已替换 {count} 处", "Replaced {count}"],
  notReplaced: ["文字未能替换", "The text could not be replaced"],
});
