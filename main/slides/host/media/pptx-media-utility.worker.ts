/** Inspects one file, and writes the result to its standard output as a JSON record. */
import { readSync } from "node:fs";
import { errorMessage } from "../../../../shared/index.ts";
import { INPUT_DESCRIPTOR, REFUSAL_CODE } from "./inspection.ts";
import { inspectMediaUtilityBytes } from "./policy.ts";

const { env } = process;

/** Reads the input by position, since the descriptor is shared and may be at any offset. */
function readInput(): Buffer {
  const bytes = Buffer.alloc(Number(env.QUORVEL_MEDIA_UTILITY_BYTES));
  for (let at = 0; at < bytes.length; ) {
    const count = readSync(INPUT_DESCRIPTOR, bytes, at, bytes.length - at, at);
    if (count === 0) throw new Error("MEDIA_UTILITY_RESOURCE_INVALID");
    at += count;
  }
  return bytes;
}

function answer() {
  const { QUORVEL_MEDIA_UTILITY_KIND: kind = "", QUORVEL_MEDIA_UTILITY_EXTENSION: extension = "" } = env;
  try {
    return { ok: true, ...inspectMediaUtilityBytes(kind, extension, readInput()) };
  } catch (error) {
    if (!REFUSAL_CODE.test(errorMessage(error))) throw error;
    return { ok: false, code: errorMessage(error) };
  }
}

process.stdout.write(JSON.stringify(answer()));
