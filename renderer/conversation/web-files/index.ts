/** Loads files from the web that texts refer to. The backend fetches them, if the person agrees. */
import { WebFiles } from "../../rich-content/index.ts";
import { callBackend } from "../backend-access/index.ts";

/** The files for the whole page. One that was loaded for a text is also available to all others. */
export const webFiles = new WebFiles((body) => callBackend("readWebFile", { body }));

/** Loads a file that the person has just chosen, so they aren't asked again. */
export async function fetchWebFile(address: string): Promise<Blob | undefined> {
  const file = await callBackend("readWebFile", { body: { address, consent: "file" } });
  if (file.state !== "here") return undefined;
  return (await fetch(`data:${file.mediaType};base64,${file.contentBase64}`)).blob();
}
