/** Creates templates from presentations for `template-shelf.ts`. */
import { parentPort } from "node:worker_threads";
import { ownTemplate } from "./own-template.ts";

parentPort?.on("message", async (bytes: Uint8Array) => {
  // A damaged presentation gives no template.
  parentPort?.postMessage(await ownTemplate(bytes).catch(() => null));
});
