import type { WorkbookBridge } from "../../shared/workbook/index.ts";
import { createAgents } from "./agents.ts";
import { createLine, type Host } from "./line.ts";
import { createReads } from "./reads.ts";
import { refusedAi } from "./refused-ai.ts";
import { createSaves } from "./saves.ts";
import { createClosing, createEnvironment, createFiles } from "./surroundings.ts";

/** Starts listening for the agents' handshake. Nothing is sent until the page asks for something. */
export function connect(host: Host): WorkbookBridge {
  const line = createLine(host);
  return {
    ...createReads(line),
    ...createSaves(line),
    ...createClosing(line),
    ...createFiles(line),
    ...createEnvironment(line),
    ...createAgents(line),
    ...refusedAi,
  };
}
