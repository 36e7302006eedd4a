/**
 * The main process's two spools of reliability events. Each has a single writer, which gets its folder in the data root
 * at the first use.
 */
import { ReliabilityEventSpoolWriter } from "@quorvel/reliability";
import { hostLogFolder } from "@quorvel/service-host";
import { getOrCreate } from "../../../shared/index.ts";
import { resolveLumaroUserDataRoot } from "../../base/index.ts";

const writers = new Map<string, ReliabilityEventSpoolWriter>();

function resolveReliabilitySpoolDirectory(): string {
  return hostLogFolder({ dataRoot: resolveLumaroUserDataRoot() });
}

function writerOf(producer: string): ReliabilityEventSpoolWriter {
  const create = () => new ReliabilityEventSpoolWriter({ producer, directory: resolveReliabilitySpoolDirectory() });
  return getOrCreate(writers, producer, create);
}

/** The spool for start-up failures. */
export const getLauncherSpoolWriter = () => writerOf("launcher");

/** The spool for recovery events and resource samples. */
export const getDesktopSpoolWriter = () => writerOf("desktop");
