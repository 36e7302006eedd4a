/** The service host's program. `--mode` chooses what it does. */
import { transformProtectedData } from "./data-protection.ts";
import { readSettings } from "./settings.ts";
import { stopRunningHost } from "./stop.ts";
import { supervise } from "./supervisor/supervisor.ts";

// Ctrl+C in a terminal is also sent to this process, but the main program can refuse to quit.
process.on("SIGINT", () => {});
// When the launcher has crashed, writing to its pipes fails.
for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});

try {
  const settings = readSettings(process.argv.slice(2), process.env);
  const { mode } = settings;
  if (mode === "serve") process.exit(await supervise(settings));
  else if (mode === "stop") await stopRunningHost(settings);
  else if (mode === "dpapi-protect" || mode === "dpapi-unprotect") await transformProtectedData(mode, settings);
  else throw new Error(`unknown mode: ${mode}`);
} catch (error) {
  console.error(`[service-host] ${error instanceof Error ? error.message : error}`);
  process.exit(1);
}
