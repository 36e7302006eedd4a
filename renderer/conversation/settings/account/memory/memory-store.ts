/** What the cloud remembers for agents, as the settings show it. */
import type { MemoryEntry, MemoryStatus, RouteBody } from "../../../../../shared/conversation/index.ts";
import { callBackend, createCatalogue } from "../../../backend-access/index.ts";
import { reportErrorToast } from "../../../notices/index.ts";
import { changeSetting } from "../../setting.ts";
import { t } from "./texts.ts";

interface Memory {
  readonly memory?: MemoryStatus;
  readonly entries: readonly MemoryEntry[];
}

const catalogue = createCatalogue<Memory>(
  async () => {
    const [memory, { entries }] = await Promise.all([callBackend("memoryStatus"), callBackend("memories")]);
    return { memory, entries };
  },
  { entries: [] },
);

export const { useCatalogue: useMemory, load: loadMemory } = catalogue;

export function showMemory(memory: MemoryStatus): void {
  catalogue.show({ memory, entries: useMemory.getState().entries });
}

export async function changeMemory(change: RouteBody<"changeMemory">): Promise<void> {
  const { memory: before } = useMemory.getState();
  if (!before) return;
  const write = () => callBackend("changeMemory", { body: change });
  await changeSetting({ from: before, to: { ...before, ...change }, show: showMemory, write });
}

export async function forget(id: string): Promise<void> {
  await catalogue
    .change(
      ({ entries }) => ({ entries: entries.filter((entry) => entry.id !== id) }),
      () => callBackend("forgetMemory", { params: { id } }),
    )
    .catch((error) => reportErrorToast(error, { fallbackTitle: t.forgetFailed() }));
}
