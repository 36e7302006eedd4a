/** The test server as a program, which doesn't end when its input closes. */
import { StdioServerTransport } from "@modelcontextprotocol/sdk/server/stdio.js";
import { stockServer } from "./stock-server.ts";

const { STOCK_TOKEN, STOCK_TOOLS } = process.env;
console.log("Stock server, welcome");
setInterval(() => {}, 60_000);
if (process.argv.includes("--broken")) {
  console.error(`Error: the token ${STOCK_TOKEN} has lapsed`);
  process.exit(1);
}
await stockServer({ credential: STOCK_TOKEN ?? "nobody", extraTools: Number(STOCK_TOOLS ?? 0) }).connect(
  new StdioServerTransport(),
);
