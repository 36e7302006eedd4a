/** Resolves addresses that agents write. */
import { useContext } from "react";
import { isSvgDrawable, orElse } from "../../shared/index.ts";
import { type RichContentHost, useHost } from "./host.ts";
import { TextOptionsContext } from "./inline/text-options.ts";

export const isWebAddress = (address: string) => /^https?:\/\//i.test(address);

const OWN_HOST = /^https?:\/\/(localhost|127\.[\d.]+|\[::1\])([:/?#]|$)/i;

/** Whether an address has the same meaning on every computer or leads to a place in the document. */
export function isPortableAddress(address: string): boolean {
  return /^(https?:\/\/|mailto:|tel:|#)/i.test(address) && !OWN_HOST.test(address);
}

/** Markdown escapes characters in addresses. This reverses it. */
export function decodeAddress(address: string): string {
  try {
    return decodeURIComponent(address);
  } catch {
    return address;
  }
}

/** The fragment behind a file name. "#" can also be part of the name itself, as in "V#2.md". */
const PLACE_IN_FILE = /(?<=\.[a-z][a-z\d]{0,7})#(?!.*\.[a-z][a-z\d]{0,7}$).*/i;

/**
 * The absolute local path of an address. Paths with two leading slashes are refused, since they would lead to another
 * computer.
 */
export function localPathOf(address: string, basePath?: string): string | undefined {
  const path = decodeAddress(address.replace(PLACE_IN_FILE, ""))
    .replace(/^file:\/\/(?=\/)/i, "")
    .replace(/^\/(?=[a-z]:[\\/])/i, "");
  if (/^[\\/]{2}/.test(path)) return undefined;
  if (/^(\/|[a-z]:[\\/])/i.test(path)) return path;
  if (!basePath || !path || /^([a-z][a-z\d+.-]*:|[#~])/i.test(path)) return undefined;
  return `${basePath.replace(/[\\/]$/, "")}/${path.replace(/^\.\//, "")}`;
}

export function useBasePath(): string | undefined {
  const { basePath } = useHost();
  return useContext(TextOptionsContext).basePath ?? basePath;
}

function textOfDataUrl(address: string): string {
  const [, head = "", content = ""] = /^([^,]*),(.*)$/s.exec(address) ?? [];
  return /;base64$/i.test(head) ? orElse(() => atob(decodeAddress(content)), "") : decodeAddress(content);
}

/** Where the files of a text are loaded from. */
export type MediaPlaces = Pick<RichContentHost, "fileUrl" | "basePath" | "webFiles">;

/**
 * The address that an `img`, `audio` or `video` may load. Undefined if it isn't allowed. Files from the web need the
 * person's consent.
 */
export function mediaSourceOf(address: string, { fileUrl, basePath, webFiles }: MediaPlaces): string | undefined {
  if (isWebAddress(address)) {
    const file = webFiles?.stateOf(address);
    return file?.status === "ready" ? file.url : undefined;
  }
  if (/^data:image\/svg/i.test(address)) return isSvgDrawable(textOfDataUrl(address)) ? address : undefined;
  if (/^data:(image|audio|video)\//i.test(address)) return address;
  if (/^\/(uploads|icons|images|avatars)\/(?!.*(\.\.|%2e))/i.test(address)) return address;
  const path = localPathOf(address, basePath);
  return path && fileUrl?.(path);
}
