import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  empty: ["这个文件还没有内容", "This file is empty"],
  contents: ["目录", "Contents"],
  imageLoading: ["图片加载中", "Loading the picture"],
  imageFailed: ["图片加载失败", "The picture failed to load"],
  citation: ["引用来源", "Cited source"],
  showInference: ["查看溯源推理", "See how this was inferred"],

  rewriteToolbar: ["DeepResearch 选区改写", "Rewrite the selection"],
  polish: ["润色", "Polish"],
  expand: ["扩写", "Expand"],
  shorten: ["缩写", "Shorten"],
  polishThis: ["请润色这段内容：“{text}”", "Please polish this passage: “{text}”"],
  expandThis: ["请扩写这段内容：“{text}”", "Please expand this passage: “{text}”"],
  shortenThis: ["请缩写这段内容：“{text}”", "Please shorten this passage: “{text}”"],
});
