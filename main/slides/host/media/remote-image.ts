import { fetchRemoteImageBytes } from "../../../../machine/index.ts";
import type { SlidesHost } from "../state/host.ts";
import { serviceOrigin } from "../state/settings.ts";

/** A picture from the web, inspected and measured. Null when the address or what it serves is refused. */
export async function downloadRemoteImage({ mediaUtility, options }: SlidesHost, address: string) {
  const image = await fetchRemoteImageBytes(address, { serviceOrigin: serviceOrigin(options) });
  if (!image) return null;
  const { natural } = await mediaUtility.inspectBytes({ kind: "image", extension: image.ext, bytes: image.bytes });
  return { ...image, natural };
}
