import { defineMessages } from "./messages.ts";

export const t = defineMessages({
  ok: ["确定", "OK"],
  cancel: ["取消", "Cancel"],
  close: ["关闭", "Close"],
  file: ["文件", "File"],
  ribbon: ["功能区", "Ribbon"],
  statusBar: ["状态栏", "Status bar"],
  notifications: ["通知", "Notifications"],
  optionsOf: ["{label}选项", "{label} options"],
  allOf: ["全部{label}", "All {label}"],
  increase: ["增大", "Increase"],
  decrease: ["减小", "Decrease"],
  showList: ["展开列表", "Show list"],
  loading: ["加载中", "Loading"],
  showPassword: ["显示密码", "Show password"],
  hidePassword: ["隐藏密码", "Hide password"],
  recentFiles: ["最近使用的文件", "Recent files"],
  noData: ["暂无数据", "No data yet"],
  noMatch: ["暂未匹配到数据", "No matches"],
  noMatchDetail: ["没有匹配到符合条件的数据", "Nothing meets these conditions"],
  clearFilters: ["清空筛选器", "Clear filters"],
});
