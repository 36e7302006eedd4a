/** Writes records of failures to files, so that they can be collected later. */
export { createReliabilityEnvelope, type ReliabilityEnvelope, type ReliabilityEvent } from "./envelope.ts";
export { ReliabilityEventSpoolWriter } from "./spool-writer.ts";
