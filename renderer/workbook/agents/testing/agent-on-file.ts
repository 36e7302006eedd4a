/** Opens a workbook file in a grid without a page, with the tools for agents. */
import type { WorkbookOperation } from "../../../../shared/workbook/index.ts";
import { openInGrid } from "../../saving/testing/file-in-grid.ts";
import { createSessionEngine } from "../../untitled/create-session-engine.ts";
import { createAgentQueue } from "../connection/agent-queue.ts";
import { createToolHost } from "../create-tool-host.ts";
import type { PlanSurface } from "../propose.ts";

export function agentsOf(view: PlanSurface["view"]) {
  const surface: PlanSurface = {
    view,
    engine: createSessionEngine(),
    loadRange: async () => true,
    publishEdits() {},
    refreshVisuals() {},
    showEngineWorkbook() {},
    besideTyping: async () => undefined,
    isWatched: () => false,
  };
  const tools = createToolHost(
    surface,
    createAgentQueue(surface, () => true),
  );
  const propose = (...operations: WorkbookOperation[]) => tools.proposeOperations({ operations, summary: "test" });
  return { surface, tools, propose };
}

export async function openForAgents(...file: Parameters<typeof openInGrid>) {
  const book = await openInGrid(...file);
  const agents = agentsOf({ gridRef: { current: book.runtime }, lazyWorkbookRef: { current: book.state } });
  return {
    ...book,
    ...agents,
    /** Carries out a plan. Throws an error if it fails. */
    async change(...operations: WorkbookOperation[]) {
      const outcome = await agents.propose(...operations);
      if (!outcome.ok) throw new Error(outcome.message);
      return outcome;
    },
  };
}
