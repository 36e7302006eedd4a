/** The paths of the programs, and of the files of a running host. */
import { join, resolve } from "node:path";

export interface Place {
  readonly system: NodeJS.Platform;
  readonly root: string;
  readonly dataRoot: string;
  readonly env: NodeJS.ProcessEnv;
}

export const RUN_FILES = {
  runtimeState: "runtime-state.json",
  shutdownMarker: "shutdown-in-progress.json",
  startupFailure: "startup-failure.json",
  lifecycle: "lifecycle.ndjson",
  apiErrors: "api-stderr.log",
  webErrors: "web-stderr.log",
} as const;

export function builtFiles(buildFolder: string) {
  return {
    supervisor: join(buildFolder, "service-host", "main.js"),
    backend: join(buildFolder, "backend", "main.js"),
    frontend: join(buildFolder, "pages", "conversation", "index.html"),
  };
}

/** The path of the certificate by which programs recognise this person's backend on a port. */
export function certificatePath({ dataRoot }: Pick<Place, "dataRoot">): string {
  return join(dataRoot, "backend", "certificate.pem");
}

/**
 * The folder for the runtime state and the shutdown marker. It belongs to the person and not to the installation: people
 * who share a computer start the same program, may not write to its folder, and would end each other's services. With
 * `QUORVEL_RUN_DIR`, one person can start it several times.
 */
export function stateFolder({ system, dataRoot, env }: Place): string {
  if (env.QUORVEL_RUN_DIR) return resolve(env.QUORVEL_RUN_DIR);
  const base = env.LUMARO_USER_DATA_ROOT?.trim() || env.QUORVEL_GLOBAL_CONFIG_ROOT?.trim() || dataRoot;
  return resolve(base, "run", system === "win32" ? "windows" : "macos");
}

/** The folder for logs, failure reports and records. Its name is the same on all systems. */
export function hostLogFolder({ dataRoot }: Pick<Place, "dataRoot">): string {
  return join(dataRoot, "run", "windows");
}
