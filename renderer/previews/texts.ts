import { defineMessages } from "../ui-kit/index.ts";

export const t = defineMessages({
  loading: ["加载中…", "Loading…"],
  loadFailed: ["预览加载失败", "The preview failed to load"],
  tooLarge: ["文件过大，无法预览，请用默认应用打开。", "The file is too large to preview. Open it in its default app."],
  noPreview: ["暂不支持预览此类文件", "There is no preview for this kind of file"],
  noPreviewHint: ["可以用系统的默认应用打开它。", "You can open it in the system's default app."],
  unreadableHint: [
    "{format} 文件不能在这里显示，助手也无法读取。可以用系统的默认应用打开它，或另存为 {target}。",
    "A {format} file can't be shown here, nor read by an agent. Open it in the system's default app, or save it as {target}.",
  ],
  badPdf: ["无法预览 PDF 内容", "The PDF can't be shown"],
  endlessPdf: [
    "这个 PDF 太复杂，无法在这里显示。可以用其他程序打开它。",
    "This PDF is too complex to be shown here. Try another program.",
  ],
  badWord: ["无法预览此 Word 文档，文件可能已损坏或加密。", "This Word document is damaged or encrypted."],
  badImage: ["无法显示此图片", "The picture can't be shown"],

  offline: ["已阻止联网", "No network"],
  offlineHint: [
    "为保护项目中的文件，预览里的网页不能自行联网（{hosts}）。可以加载它引用的图片、样式和脚本；需要完整联网时，请用默认应用打开。",
    "To keep the project's files here, a previewed page can't use the network ({hosts}). The pictures, styles and scripts that it names can be loaded into it. Open it in its default app if it needs more.",
  ],
  loadFromWeb: ["加载网络资源", "Load from the web"],
  linkRefused: ["只能打开网页和本项目中的文件", "Only web pages and this project's files can be opened"],

  updated: ["网页有更新", "The page has changed"],
  updatedHint: [
    "为保留你正在填写的内容，暂未显示新版本。刷新后，未保存的内容会清空。",
    "The new version waits, so that you keep what you are filling in. A refresh clears what isn't saved.",
  ],

  retry: ["重试", "Try again"],
  ok: ["确定", "OK"],
  cancel: ["取消", "Cancel"],
  toolbar: ["预览工具", "Preview tools"],
  more: ["更多", "More"],
  refresh: ["刷新", "Refresh"],
  openExternal: ["默认应用打开", "Open in default app"],
  openFolder: ["在文件夹中显示", "Show in folder"],
  back: ["返回上一层", "Back"],
  forward: ["前进下一层", "Forward"],
  previousPage: ["上一页", "Previous slide"],
  nextPage: ["下一页", "Next slide"],
  page: ["第 {n} 页", "Slide {n}"],
  fullscreen: ["全屏查看", "View full screen"],

  find: ["查找", "Find"],
  found: ["第 {n} 个，共 {count} 个", "{n} of {count}"],
  foundMany: ["第 {n} 个，共 {count} 个以上", "{n} of more than {count}"],
  nothingFound: ["没有找到", "Nothing found"],
  next: ["下一个", "Next"],
  previous: ["上一个", "Previous"],
  close: ["关闭", "Close"],

  copy: ["复制{what}", "Copy {what}"],
  code: ["代码", "code"],
  copied: ["已复制", "Copied"],
  copiedWhat: ["{what}已复制到剪贴板", "The {what} is on the clipboard"],
  copyFailed: ["复制失败", "Not copied"],
  noClipboard: ["无法访问剪贴板", "The clipboard can't be reached"],
  opened: ["已打开", "Opened"],
  openedInApp: ["已在默认程序中打开", "It is open in its default app"],
  openFailed: ["打开失败", "Not opened"],
  requestFailed: ["请求失败", "The request failed"],
});
