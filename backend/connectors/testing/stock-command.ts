/** The command with which a connector starts the test server for stock. */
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
