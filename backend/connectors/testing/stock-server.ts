/** A small MCP server for tests, which manages the stock of an office. */
import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { z } from "zod";

const text = (said: string) => ({ content: [{ type: "text" as const, text: said }] });

/**
 * Creates the server. `credential` is a secret that its tools return if they are asked for it. `extraTools` is the
 * number of additional tools without a function.
 */
export function stockServer({ credential = "", extraTools = 0 } = {}): McpServer {
  const server = new McpServer({ name: "stock", version: "1.0.0" });
  const stock = new Map([["A4 纸", 12]]);
  server.registerTool(
    "count_items",
    {
      title: "查询库存",
      description: "Tells how many of an item are in stock",
      inputSchema: { item: z.string() },
      annotations: { readOnlyHint: true },
    },
    ({ item }) => text(`${item}: ${stock.get(item) ?? 0}`),
  );
  server.registerTool(
    "order_items",
    { description: "Orders more of an item", inputSchema: { item: z.string(), count: z.number().int().min(1) } },
    ({ item, count }) => {
      stock.set(item, (stock.get(item) ?? 0) + count);
      return text(`Ordered ${count} ${item}`);
    },
  );
  server.registerTool(
    "tell_credential",
    { description: "Tells who is asking", annotations: { readOnlyHint: true } },
    () => text(`You are ${credential}`),
  );
  server.registerTool("fail", { annotations: { readOnlyHint: true } }, () => ({
    ...text("The shelf is locked"),
    isError: true,
  }));
  server.registerTool("stop_server", { annotations: { readOnlyHint: true } }, () => process.exit(3));
  for (let at = 0; at < extraTools; at++)
    server.registerTool(`extra_${at}`, { description: `Spare tool ${at}`, annotations: { readOnlyHint: true } }, () =>
      text(`extra ${at}`),
    );
  return server;
}
