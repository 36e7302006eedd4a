import { builtFiles } from "@quorvel/service-host";
import { placeOf, type Site } from "./site.ts";

/**
 * The environment for child processes: ours without the variables that a desktop sets for its own processes, and with
 * those that the scripts need.
 */
export function sanitizeChildEnv(site: Site): NodeJS.ProcessEnv {
  const { env, dataRoot } = placeOf(site);
  const kept = Object.entries(env).filter(([name]) => name !== "CHROME_DESKTOP" && !name.startsWith("ORIGINAL_"));
  return {
    ...Object.fromEntries(kept),
    QUORVEL_DATA_DIR: dataRoot,
    QUORVEL_PROJECT_ROOT: site.root,
    QUORVEL_NODE: process.execPath,
    QUORVEL_SUPERVISOR: builtFiles(site.buildFolder).supervisor,
  };
}
