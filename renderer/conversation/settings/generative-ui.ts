import { create } from "zustand";
import { callBackend } from "../backend-access/index.ts";
import { changeSetting } from "./change.ts";
import { t } from "./texts.ts";

interface GenerativeUi {
  /** Absent until the backend has answered. */
  readonly a2uiEnabled?: boolean;
  readonly a2uiSaving: boolean;
}

export const useGenerativeUi = create<GenerativeUi>(() => ({ a2uiSaving: false }));
const { getState, setState } = useGenerativeUi;

export async function loadGenerativeUi(): Promise<void> {
  setState({ a2uiEnabled: (await callBackend("generativeUi")).enabled });
}

export async function setA2UIEnabled(enabled: boolean): Promise<void> {
  setState({ a2uiSaving: true });
  await changeSetting({
    from: getState().a2uiEnabled,
    to: enabled,
    show: (a2uiEnabled) => setState({ a2uiEnabled }),
    async write() {
      const saving = callBackend("setGenerativeUi", { body: { enabled } }, { timeoutMs: 30_000 });
      await saving.catch((cause) => Promise.reject(new Error(t.a2uiFailed(), { cause })));
      return enabled;
    },
  });
  setState({ a2uiSaving: false });
}
