import { fetchRemoteImageBytes } from "../../../../machine/index.ts";
import type { SlidesHost } from "../state/host.ts";
import { serviceOrigin } from "../state/settings.ts";

/** Downloads a picture from the web, and inspects and measures it. Null if the address or its content is refused. */
export async function downloadRemoteImage({ mediaUtility, options }: SlidesHost, address: string) {
  const image = await fetchRemoteImageBytes(address, { serviceOrigin: serviceOrigin(options) });
  if (!image) return null;
  const { natural } = await mediaUtility.inspectBytes({ kind: "image", extension: image.ext, bytes: image.bytes });
  return { ...image, natural };
}
