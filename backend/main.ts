/** The backend's process. */
import "./compiling.ts";
import { dirname } from "node:path";
import { errorMessage } from "../shared/index.ts";
import { logFailure, readSettings } from "./base/index.ts";
import { trustSystemCertificates } from "./network/index.ts";
import { startBackend } from "./start.ts";

// When the supervisor has crashed, writing to its pipes fails.
for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});
process.on("unhandledRejection", (error) => logFailure("unhandled failure", error));

try {
  const settings = readSettings(process.env, dirname(import.meta.dirname));
  const { frontendUrl, apiUrl, damaged, loginLink, stop } = await startBackend(settings);
  const exit = (code = 0) =>
    stop().then(
      () => process.exit(code),
      (error) => {
        logFailure("stopping failed", error);
        process.exit(1);
      },
    );
  for (const event of ["SIGTERM", "SIGINT", "disconnect"]) process.on(event, () => exit());
  void damaged.then(() => {
    console.error("[backend] the database is damaged; the next start mends it");
    return exit(1);
  });
  if (process.connected === false) void exit();
  console.log(`[backend] listening ${JSON.stringify({ frontendUrl, apiUrl })}`);
  trustSystemCertificates().catch((error) => logFailure("the system's certificates are missing", error));
  if (!settings.desktopCapability) console.log(`[backend] log in at ${loginLink()}`);
} catch (error) {
  console.error(`[backend] cannot start: ${errorMessage(error)}`);
  process.exit(1);
}
