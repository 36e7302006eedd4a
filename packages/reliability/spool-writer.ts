import { appendFileSync, mkdirSync, renameSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import type { ReliabilityEnvelope } from "./envelope.ts";

const MAX_SPOOL_BYTES = 1024 * 1024;

/** The one writer of a producer's file, an envelope a line. A full file makes way, and one earlier file is kept. */
export class ReliabilityEventSpoolWriter {
  readonly path: string;

  constructor({ producer, directory }: { readonly producer: string; readonly directory: string }) {
    this.path = join(directory, `reliability-${producer}.ndjson`);
  }

  /** Returns whether it was written. It never throws: observing must not change what is observed. */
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
