/**
 * The lock's own message may get lost, as when the running instance is elevated, or reach one that is quitting. So a
 * further launch also leaves what it asks for in two files, for whoever runs next.
 */
import type { AppPaths } from "@quorvel/desktop";
import type { OpenDocumentActivation } from "./envelope.ts";
import { RelayFile } from "./relay-file.ts";
import { enqueuePptxActivation, spoolFolder } from "./spool.ts";

export function leaveLaunchBehind(
  system: NodeJS.Platform,
  paths: AppPaths,
  uri: string | undefined,
  envelope: OpenDocumentActivation | undefined,
): void {
  new RelayFile(system, paths).write(uri ?? "");
  if (envelope) enqueuePptxActivation(spoolFolder(paths.userData), { ...envelope, source: "relay" });
}
