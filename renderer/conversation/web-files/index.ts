/** What texts name on the web. The backend fetches it, once the person wants that. */
import { WebFiles } from "../../rich-content/index.ts";
import { callBackend } from "../backend-access/index.ts";

/** One for the page: what was loaded for one text is there for the others. */
export const webFiles = new WebFiles((body) => callBackend("readWebFile", { body }));

/** What the person has just chosen, so that there is nothing more to ask. */
export async function fetchWebFile(address: string): Promise<Blob | undefined> {
  const file = await callBackend("readWebFile", { body: { address, consent: "file" } });
  if (file.state !== "here") return undefined;
  return (await fetch(`data:${file.mediaType};base64,${file.contentBase64}`)).blob();
}
