/** The backend as a process. */
import "./compiling.ts";
import { dirname } from "node:path";
import { errorMessage } from "../shared/index.ts";
import { logFailure, readSettings } from "./base/index.ts";
import { startBackend } from "./start.ts";

// A supervisor that has died takes the pipes with it.
for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});
process.on("unhandledRejection", (error) => logFailure("unhandled failure", error));

try {
  const settings = readSettings(process.env, dirname(import.meta.dirname));
  const { frontendUrl, apiUrl, loginLink, stop } = await startBackend(settings);
  const exit = () =>
    stop().then(
      () => process.exit(0),
      (error) => {
        logFailure("stopping failed", error);
        process.exit(1);
      },
    );
  process.on("SIGTERM", exit).on("SIGINT", exit).on("disconnect", exit);
  if (process.connected === false) void exit();
  console.log(`[backend] listening ${JSON.stringify({ frontendUrl, apiUrl })}`);
  if (!settings.desktopCapability) console.log(`[backend] log in at ${loginLink()}`);
} catch (error) {
  console.error(`[backend] cannot start: ${errorMessage(error)}`);
  process.exit(1);
}
