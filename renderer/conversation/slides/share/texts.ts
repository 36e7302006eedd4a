import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  cancelled: ["已取消", "Cancelled"],
  notLoaded: ["图片加载失败", "The picture could not be loaded"],
  noCanvas: ["无法生成图片", "The picture could not be drawn"],
  notEncoded: ["生成 PNG 失败", "The PNG could not be made"],
  badCode: ["微信码不可用", "The mini-program code is unavailable"],
  cannotCopy: ["当前环境不支持复制图片", "Pictures can't be copied here"],
  cannotSave: ["当前环境不支持确认文件保存结果", "Whether a file was saved can't be told here"],
  pngPicture: ["PNG 图片", "PNG picture"],
});
