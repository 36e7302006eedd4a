import { appendFileSync, mkdirSync, renameSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import type { ReliabilityEnvelope } from "./envelope.ts";

const MAX_SPOOL_BYTES = 1024 * 1024;

/** Writes a producer's file, with a line for each record. A full file is renamed, and one earlier file is kept. */
export class ReliabilityEventSpoolWriter {
  readonly path: string;

  constructor({ producer, directory }: { readonly producer: string; readonly directory: string }) {
    this.path = join(directory, `reliability-${producer}.ndjson`);
  }

  /**
   * Adds a record. Returns whether it was written. Never throws, since recording an event must not affect the program.
   */
  append(envelope: ReliabilityEnvelope): boolean {
    try {
      mkdirSync(dirname(this.path), { recursive: true });
      const size = statSync(this.path, { throwIfNoEntry: false })?.size ?? 0;
      if (size >= MAX_SPOOL_BYTES) renameSync(this.path, `${this.path}.1`);
      appendFileSync(this.path, `${JSON.stringify(envelope)}\n`);
      return true;
    } catch {
      return false;
    }
  }
}
