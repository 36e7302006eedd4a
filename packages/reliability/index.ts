/** Records of what went wrong, spooled on disk so that they can be collected even when nothing else was running. */
export { createReliabilityEnvelope, type ReliabilityEnvelope, type ReliabilityEvent } from "./envelope.ts";
export { ReliabilityEventSpoolWriter } from "./spool-writer.ts";
