/** The main process's two spools. Each has one writer, bound to the data root at its first use. */
import { ReliabilityEventSpoolWriter } from "@quorvel/reliability";
import { hostLogFolder } from "@quorvel/service-host";
import { getOrCreate } from "../../../shared/index.ts";
import { resolveLumaroUserDataRoot } from "../../base/index.ts";

const writers = new Map<string, ReliabilityEventSpoolWriter>();

export function resolveReliabilitySpoolDirectory(env: NodeJS.ProcessEnv = process.env): string {
  return hostLogFolder({ dataRoot: resolveLumaroUserDataRoot(env) });
}

function writerOf(producer: string, env?: NodeJS.ProcessEnv): ReliabilityEventSpoolWriter {
  const create = () => new ReliabilityEventSpoolWriter({ producer, directory: resolveReliabilitySpoolDirectory(env) });
  return getOrCreate(writers, producer, create);
}

/** For start-up failures. */
export const getLauncherSpoolWriter = (env?: NodeJS.ProcessEnv) => writerOf("launcher", env);

/** For recovery events and resource samples. */
export const getDesktopSpoolWriter = (env?: NodeJS.ProcessEnv) => writerOf("desktop", env);
