import { defineMessages } from "../../ui-kit/index.ts";

export const windowTexts = defineMessages({ appSaved: ["已保存", "Saved"], cancel: ["取消", "Cancel"] });
