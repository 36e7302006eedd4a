import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  loading: ["加载中...", "Loading..."],
  clearSearch: ["清除搜索", "Clear the search"],
  retry: ["重试", "Try again"],
});
