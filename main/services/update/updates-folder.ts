import { homedir } from "node:os";
import { join } from "node:path";

/**
 * The folder in which the update executor works and leaves its report. It is outside the installation, which an update
 * replaces.
 */
export function updatesFolder(): string {
  return join(process.env.LOCALAPPDATA || join(homedir(), "AppData", "Local"), "Quorvel", "updates");
}
