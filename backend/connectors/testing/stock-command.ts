/** How a connector starts the stock server. */
import { join } from "node:path";
import type { McpConnectorInput } from "../../../shared/conversation/index.ts";

export function stockProgram(more: Partial<McpConnectorInput> = {}): McpConnectorInput {
  return {
    name: "库存 Stock",
    transport: "stdio",
    command: process.execPath,
    args: ["--import", import.meta.resolve("tsx"), join(import.meta.dirname, "stock-program.ts")],
    ...more,
  };
}
