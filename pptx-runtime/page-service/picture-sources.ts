/** Gets the bytes of a picture or clip: from the message itself, a stream, a file that is picked, or the web. */
import { MIB } from "../../shared/index.ts";
import { decodeBase64 } from "./arguments.ts";
import { boundView, type Call } from "./call.ts";
import { invalidArgument, labelOf, unavailable } from "./errors.ts";
import type { PickedKind } from "./platform.ts";

/** The prefix in a Base64 field before the token of a stream that the host has admitted. */
export const STREAMED_RESOURCE_PREFIX = "quorvel-resource:";

const STREAM_TOKEN = /^stream:[\w-]{43}$/;
const MAX_STREAMED_BYTES = 64 * MIB;

export function isStreamed(base64: string): boolean {
  return base64.startsWith(STREAMED_RESOURCE_PREFIX);
}

export async function sentBytes({ method, platform, context }: Call, base64: string): Promise<Uint8Array> {
  if (!isStreamed(base64)) return decodeBase64(method, base64);
  if (!context || !platform?.readStreamedResource) {
    throw unavailable(method, "Streamed display capture requires the native resource broker");
  }
  const token = base64.slice(STREAMED_RESOURCE_PREFIX.length);
  if (!STREAM_TOKEN.test(token)) throw invalidArgument(method, "The display capture stream token is invalid");
  const bytes = await platform.readStreamedResource(token, "image", context);
  if (bytes.length === 0 || bytes.length > MAX_STREAMED_BYTES) {
    throw invalidArgument(method, "The display capture resource size is invalid");
  }
  return bytes;
}

export function pickFile(call: Call, kind: PickedKind) {
  const { method, platform } = call;
  const context = boundView(call);
  if (!platform?.pickInsertFile) throw unavailable(method, `${labelOf(method)} requires the host's file picker`);
  return platform.pickInsertFile(kind, context);
}

export function fetchImage({ method, platform }: Call, url: string) {
  if (!platform?.fetchRemoteImage) {
    throw unavailable(method, `${labelOf(method)} requires the host's remote-image service`);
  }
  return platform.fetchRemoteImage(url);
}
