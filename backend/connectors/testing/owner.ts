/** Starts the program in its arguments as a connector's, and sends its process id to the parent. */
import { OrphanGuard } from "../orphan-guard.ts";
import { StdioTransport } from "../stdio-transport.ts";

const [command = "", ...args] = process.argv.slice(2);
const transport = new StdioTransport({ command, args, env: {} }, new OrphanGuard());
await transport.start();
console.log(transport.processId);
