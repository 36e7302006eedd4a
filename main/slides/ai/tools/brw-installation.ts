/** Finds Brellow's command-line tool and its key. Only the expected release is ever run. */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { asObject, asText, type JsonObject, type JsonValue } from "../../../../ai-core/index.ts";
import { sha256 } from "../../../../machine/index.ts";
import { orElse } from "../../../../shared/index.ts";

export const BRW_PACKAGE = "@brellow/cli";
export const PINNED_BRW_VERSION = "1.4.2";

const ENTRY_SCRIPT = "dist/index.js";
/** The files in the home folder that may hold the key. The first one that does counts. */
const KEY_FILES = [".wistrel/auth.json", ".brellow-tool-cli/config.json"];

export interface BrwLocation {
  /** The program's folder, with its modules and its resources. */
  readonly root: string;
  /** The published digest of the expected release. Without it, no packaged copy is used. */
  readonly integrity?: string | undefined;
}

export function findEntry({ root, integrity }: BrwLocation): string | undefined {
  const installed = join(root, "node_modules", BRW_PACKAGE);
  const manifest = readRecord(join(installed, "package.json"));
  if (manifest && existsSync(join(installed, ENTRY_SCRIPT))) {
    return manifest.version === PINNED_BRW_VERSION ? join(installed, ENTRY_SCRIPT) : undefined;
  }
  const packaged = join(root, "resources", "brw");
  const entry = join(packaged, ENTRY_SCRIPT);
  const bytes = orElse(() => readFileSync(entry), undefined);
  const attestation = readRecord(join(packaged, "runtime-attestation.json"));
  return bytes && integrity && verifyPackagedBrwRuntime(bytes, attestation, integrity) ? entry : undefined;
}

function verifyPackagedBrwRuntime(entryBytes: Uint8Array, attestation: JsonValue | undefined, pinned: string): boolean {
  const { schemaVersion, package: release, entrySha256 } = asObject(attestation);
  const { name, version, integrity } = asObject(release);
  const isPinned = name === BRW_PACKAGE && version === PINNED_BRW_VERSION && integrity === pinned;
  return schemaVersion === 1 && isPinned && entrySha256 === sha256(entryBytes);
}

/** Finds the key. Empty if nobody is signed in. */
export function findKey(env: NodeJS.ProcessEnv, home: string): string {
  const inFile = (name: string) => {
    const stored = readRecord(join(home, name));
    return asText(stored?.api_key ?? stored?.apiKey);
  };
  return KEY_FILES.reduce((key, name) => key || inFile(name), env.BRW_API_KEY ?? "");
}

function readRecord(path: string): JsonObject | undefined {
  return orElse(() => asObject(JSON.parse(readFileSync(path, "utf8"))), undefined);
}
