/** A process that tries to lock each key that it receives, and answers with the result. It never releases a lock. */
import { errorCode } from "../../../shared/index.ts";
import { OsDocumentOwnershipGuard } from "../ownership-guard.ts";

const guard = new OsDocumentOwnershipGuard({ lockDirectory: process.argv[2] ?? "" });
const tryFor = (key: string) =>
  guard.acquire(key, { processId: process.pid, surface: "test" }).then(() => "acquired", errorCode);

process.on("message", async (key: string) => process.send?.(await tryFor(key)));
process.send?.("ready");
