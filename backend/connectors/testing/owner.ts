/**
 * Stands for a backend that can be killed: starts the program in its arguments as it would start a connector's, and
 * prints the program's process id.
 */
import { OrphanGuard } from "../orphan-guard.ts";
import { StdioTransport } from "../stdio-transport.ts";

const [command = "", ...args] = process.argv.slice(2);
const transport = new StdioTransport({ command, args, env: {} }, new OrphanGuard());
await transport.start();
console.log(transport.processId);
