import { defineMessages } from "../../../ui-kit/index.ts";

/** The names of the tools for people. */
export const t = defineMessages({
  outline: ["查看大纲", "Read the outline"],
  readSlide: ["阅读幻灯片", "Read a slide"],
  seeSlide: ["查看幻灯片效果", "Look at a slide"],
  readAttachment: ["阅读附件", "Read an attachment"],
  script: ["调整幻灯片", "Adjust a slide"],
  replaceText: ["替换文字", "Replace text"],
  ungroup: ["取消组合", "Ungroup"],
  addText: ["添加文本框", "Add a text box"],
  addShape: ["添加形状", "Add a shape"],
  addTable: ["添加表格", "Add a table"],
  addChart: ["添加图表", "Add a chart"],
  addPicture: ["添加图片", "Add a picture"],
  describeOps: ["查阅编辑操作", "Look up operations"],
  applyOps: ["编辑文稿", "Edit the presentation"],
  addSlide: ["添加幻灯片", "Add a slide"],
  generatePage: ["生成幻灯片", "Generate a slide"],
  webSearch: ["搜索网页", "Search the web"],
  imageSearch: ["搜索图片", "Search for pictures"],
  generateImage: ["生成图片", "Generate a picture"],
  analyzeMedia: ["分析媒体", "Analyse media"],
});
