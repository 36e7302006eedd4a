import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  appSaveNeedsSheet: [
    "请先打开工作表“{name}”，读入其中的规则后再保存",
    "Open the sheet “{name}” first. Its rules have to be read before the workbook can be saved",
  ],
});
