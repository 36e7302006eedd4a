import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  title: ["云文档", "Cloud documents"],
  space: ["选择空间", "Choose a space"],
  allSpaces: ["全部文档", "All documents"],
  searchSpaces: ["搜索空间", "Search spaces"],
  noSpace: ["没有匹配的空间", "No space was found"],
  noSpaces: ["还没有空间", "There are no spaces yet"],
  loadingSpaces: ["加载中…", "Loading…"],
  spacesFailed: ["空间列表加载失败", "The spaces could not be loaded"],
  retry: ["重试", "Try again"],
  reload: ["刷新", "Reload"],
  reloadDocuments: ["刷新云文档", "Reload the cloud documents"],
  openOutside: ["在浏览器中打开", "Open in the browser"],
  opening: ["正在打开云文档…", "Opening the cloud documents…"],
  failed: ["云文档打开失败", "The cloud documents could not be opened"],
  failedWith: ["请检查网络（{code}）", "Check the network ({code})"],
  loginExpired: ["云文档登录已过期，请重新登录", "The login to the cloud documents has expired. Log in again"],
  reloadHint: ["可点击工具栏「刷新」重试", "“Reload” in the toolbar tries again"],
  onlyOutside: ["云文档会在浏览器的新标签页中打开", "The cloud documents open in a new tab of your browser"],
});
