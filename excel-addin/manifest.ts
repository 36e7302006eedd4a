/** The manifest by which Office identifies the add-in. It is a part of installed builds, and missing in a checkout. */
import { join } from "node:path";

export interface ManifestIdentity {
  readonly id: string;
  readonly version: string;
}

const GUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;
const VERSION = /^\d+(\.\d+){1,3}$/;

export function addinManifestPath(projectRoot: string): string {
  return join(projectRoot, "office-addins", "excel", "Quorvel.xml");
}

export function readManifestIdentity(manifestText: string): ManifestIdentity {
  const textOf = (element: string) =>
    new RegExp(`<${element}(?:\\s[^>]*)?>([^<]*)`, "i").exec(manifestText)?.[1]?.trim() ?? "";
  const id = textOf("Id");
  if (!GUID.test(id)) throw new Error("Office add-in manifest has no valid Id");
  const version = textOf("Version");
  if (!VERSION.test(version)) throw new Error("Office add-in manifest has no valid Version");
  return { id, version };
}
