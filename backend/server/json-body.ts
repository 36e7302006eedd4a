import { MIB } from "../../shared/index.ts";
import { refuse } from "./handlers.ts";

const MAX_BODY_BYTES = 4 * MIB;

/** A body that is too large is read to its end without being kept, so that its sender hears the refusal. */
export async function readJsonBody(request: Request): Promise<unknown> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  const write = (chunk: Uint8Array) => {
    size += chunk.length;
    if (size <= MAX_BODY_BYTES) chunks.push(chunk);
  };
  await request.body?.pipeTo(new WritableStream({ write }));
  if (size > MAX_BODY_BYTES) refuse("TOO_LARGE");
  try {
    return JSON.parse(Buffer.concat(chunks).toString());
  } catch {
    return refuse("INVALID_REQUEST");
  }
}
