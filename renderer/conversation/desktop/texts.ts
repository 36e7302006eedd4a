import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  downloaded: ["已保存到“下载”文件夹：{name}", "Saved to your downloads: {name}"],
  downloadFailed: ["{name} 未能保存到“下载”文件夹", "{name} could not be saved to your downloads"],
});
