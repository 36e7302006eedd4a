/** Starts the program that its arguments name as a connector's, and tells the process of that. */
import { OrphanGuard } from "../orphan-guard.ts";
import { StdioTransport } from "../stdio-transport.ts";

const [command = "", ...args] = process.argv.slice(2);
const transport = new StdioTransport({ command, args, env: {} }, new OrphanGuard());
await transport.start();
console.log(transport.processId);
