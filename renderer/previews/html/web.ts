/** Reading what a previewed page names on the web. Nothing of the page goes along, and no session. */
import { MIB } from "../../../shared/index.ts";

const MAX_BYTES = 16 * MIB;
/** The page waits for it. */
const TIMEOUT_MS = 5000;

async function fetchBlob(address: string, signal?: AbortSignal): Promise<Blob | undefined> {
  const patience = AbortSignal.timeout(TIMEOUT_MS);
  try {
    const response = await fetch(address, {
      credentials: "omit",
      referrerPolicy: "no-referrer",
      signal: signal ? AbortSignal.any([signal, patience]) : patience,
    });
    if (response.ok && !(Number(response.headers.get("Content-Length")) > MAX_BYTES)) return await response.blob();
    await response.body?.cancel();
  } catch {
    // Offline, too slow, or of a site that lets no other read it.
  }
  return undefined;
}

export async function fetchText(address: string, signal?: AbortSignal): Promise<string | undefined> {
  return (await fetchBlob(address, signal))?.text();
}

export async function fetchDataUrl(address: string, signal?: AbortSignal): Promise<string | undefined> {
  const blob = await fetchBlob(address, signal);
  if (!blob) return undefined;
  return new Promise((resolve) => {
    const reader = new FileReader();
    reader.onloadend = () => resolve(typeof reader.result === "string" ? reader.result : undefined);
    reader.readAsDataURL(blob);
  });
}
