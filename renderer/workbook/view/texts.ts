import { defineMessages } from "../../ui-kit/index.ts";

export const windowTexts = defineMessages({
  appSaved: ["已保存", "Saved"],
  appNothingToSave: ["没有需要保存的更改", "There is nothing to save"],
  appSavedAs: ["已另存为 {name}", "Saved as {name}"],
  cancel: ["取消", "Cancel"],
});
