import { create } from "zustand";
import type { ModelConfig } from "../../../shared/conversation/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { registerReconnectCallback } from "../socket/index.ts";

interface ModelList {
  /** Oldest first. */
  readonly models: readonly ModelConfig[];
  /** Without it, keys last until the backend stops. */
  readonly keysPersist: boolean;
  readonly status: "loading" | "ready" | "failed";
}

export const useModels = create<ModelList>(() => ({ models: [], keysPersist: true, status: "loading" }));
let latestLoad = 0;

export async function loadModels(): Promise<void> {
  const load = ++latestLoad;
  try {
    const answer = await callBackend("listModels");
    if (load === latestLoad) useModels.setState({ ...answer, status: "ready" });
  } catch {
    if (load === latestLoad && useModels.getState().status !== "ready") useModels.setState({ status: "failed" });
  }
}

/** A backend that was restarted may have lost its keys. */
export function followModels(): () => void {
  void loadModels();
  return registerReconnectCallback(loadModels);
}
