/** What the cloud remembers for agents, as the settings show it. */
import { create } from "zustand";
import type { MemoryEntry, MemoryStatus, RouteBody } from "../../../../../shared/conversation/index.ts";
import { ended } from "../../../../../shared/index.ts";
import { callBackend } from "../../../backend-access/index.ts";
import { reportErrorToast } from "../../../notices/index.ts";
import { t } from "./texts.ts";

interface Memory {
  readonly state: "loading" | "ready" | "failed";
  readonly memory?: MemoryStatus;
  readonly entries: readonly MemoryEntry[];
}

export const useMemory = create<Memory>(() => ({ state: "loading", entries: [] }));
const { getState, setState } = useMemory;

export async function loadMemory(): Promise<void> {
  try {
    const [memory, { entries }] = await Promise.all([callBackend("memoryStatus"), callBackend("memories")]);
    setState({ memory, entries, state: "ready" });
  } catch {
    setState({ state: "failed" });
  }
}

export async function changeMemory(change: RouteBody<"changeMemory">): Promise<void> {
  const { memory: before } = getState();
  if (!before) return;
  setState({ memory: { ...before, ...change } });
  try {
    setState({ memory: await callBackend("changeMemory", { body: change }) });
  } catch (error) {
    setState({ memory: before });
    reportErrorToast(error, { fallbackTitle: t.saveFailed(), duration: 4000 });
  }
}

export async function forget(id: string): Promise<void> {
  setState(({ entries }) => ({ entries: entries.filter((entry) => entry.id !== id) }));
  try {
    await callBackend("forgetMemory", { params: { id } });
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.forgetFailed() });
    await ended(loadMemory());
  }
}
