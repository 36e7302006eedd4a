/**
 * Passes a launch's request to the running instance by way of two files. The message that is sent with the request for
 * the lock can get lost, as when the running instance is elevated, or reach an instance that is quitting. The next
 * instance reads the files, too.
 */
import type { AppPaths } from "@quorvel/desktop";
import type { OpenDocumentActivation } from "./envelope.ts";
import { RelayFile } from "./relay-file.ts";
import { enqueuePptxActivation, spoolFolder } from "./spool.ts";

export function passOnLaunch(
  system: NodeJS.Platform,
  paths: AppPaths,
  uri: string | undefined,
  envelope: OpenDocumentActivation | undefined,
): void {
  new RelayFile(system, paths).write(uri ?? "");
  if (envelope) enqueuePptxActivation(spoolFolder(paths.userData), { ...envelope, source: "relay" });
}
