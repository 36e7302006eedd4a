import { callBackend } from "../backend-access/index.ts";
import { createSetting } from "./setting.ts";
import { t } from "./texts.ts";

/** Whether agents may answer with forms and other controls. */
export const generativeUi = createSetting({
  read: async () => (await callBackend("generativeUi")).enabled,
  write: setA2UIEnabled,
});

async function setA2UIEnabled(enabled: boolean): Promise<boolean> {
  try {
    await callBackend("setGenerativeUi", { body: { enabled } }, { timeoutMs: 30_000 });
    return enabled;
  } catch (cause) {
    throw new Error(t.a2uiFailed(), { cause });
  }
}
