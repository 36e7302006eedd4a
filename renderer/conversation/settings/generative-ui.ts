import { create } from "zustand";
import { callBackend } from "../backend-access/index.ts";
import { reportErrorToast } from "../notices/index.ts";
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
  const { a2uiEnabled: before } = getState();
  setState({ a2uiEnabled: enabled, a2uiSaving: true });
  try {
    await callBackend("setGenerativeUi", { body: { enabled } }, { timeoutMs: 30_000 });
  } catch {
    setState({ a2uiEnabled: before });
    reportErrorToast(t.a2uiFailed(), { fallbackTitle: t.saveFailed(), duration: 4000 });
  }
  setState({ a2uiSaving: false });
}
