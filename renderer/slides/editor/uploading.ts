import type { IngressKind } from "../../../pptx-runtime/contract/index.ts";
import { sumOf } from "../../../shared/index.ts";
import { runtime } from "./adapter.ts";

/** Uploads what is too large for a message. Returns the token by which the message names it. */
export async function upload(kind: IngressKind, resources: readonly Blob[], signal?: AbortSignal): Promise<string> {
  const declaredBytes = sumOf(resources.map(({ size }) => size));
  const ingress = await runtime.openResourceIngress({ kind, resourceCount: resources.length, declaredBytes });
  try {
    let reading = resources[0]?.arrayBuffer();
    for (let index = 0; reading; index++) {
      const bytes = await reading;
      // The next resource is read while this one is on its way.
      reading = resources[index + 1]?.arrayBuffer();
      await ingress.writeResource(index, bytes);
      signal?.throwIfAborted();
    }
    await ingress.complete();
    return ingress.token;
  } catch (error) {
    ingress.abort();
    throw error;
  }
}
