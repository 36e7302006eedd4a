/** Determines what the pictures and players of a text may load. */
import { isWebAddress, mediaSourceOf, useBasePath } from "./addresses.ts";
import { useHost } from "./host.ts";
import { type Consent, useWebFile } from "./web-files.ts";

export type Media =
  | { readonly status: "ready"; readonly src: string }
  | { readonly status: "loading" | "missing" }
  | { readonly status: "unasked"; readonly host: string; readonly load: (consent: Consent) => void };

export function useMedia(address: string): Media {
  const { fileUrl, webFiles, isStill } = useHost();
  const basePath = useBasePath();
  const isOnWeb = isWebAddress(address);
  const file = useWebFile(webFiles, isOnWeb ? address : undefined);
  if (!isOnWeb) {
    const src = mediaSourceOf(address, { fileUrl, basePath });
    return src ? { status: "ready", src } : { status: "missing" };
  }
  if (file.status === "ready") return { status: "ready", src: file.url };
  if (file.status === "unasked" && !isStill) {
    return { status: "unasked", host: file.host, load: (consent) => void webFiles?.load(address, consent) };
  }
  return { status: file.status === "loading" ? "loading" : "missing" };
}
