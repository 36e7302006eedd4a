/** The program's secret key, which the operating system keeps. It is never stored unencrypted. */
import { randomBytes } from "node:crypto";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { ignore } from "../base/waiting.ts";
import { powerShell, runTool } from "./system-tool.ts";

/** A place for keys as hexadecimal text. */
interface KeyStore {
  /**
   * Reads the key. "absent" is only returned if this is certain, since a new key must not replace one in a locked or
   * faulty store.
   */
  read(): Promise<string | "absent" | undefined>;
  write(key: string): Promise<unknown>;
}

const KEY_FORM = /^[0-9a-f]{64}$/;
const KEYCHAIN_ITEM_NOT_FOUND = 44;

/** Gets the key, and creates it at the first use. Undefined if the system has no key store or doesn't open it. */
export async function obtainKey(appName: string, userDataFolder: string): Promise<Buffer | undefined> {
  const store = storeOf(`${appName.replace(/[^\w.-]/g, "_")}-strings`, userDataFolder);
  let key = await store.read();
  if (key === "absent") {
    await store.write(randomBytes(32).toString("hex"));
    key = await store.read();
  }
  return key !== undefined && KEY_FORM.test(key) ? Buffer.from(key, "hex") : undefined;
}

function storeOf(service: string, userDataFolder: string): KeyStore {
  if (process.platform === "win32") return protectedFile(join(userDataFolder, "strings.key"));
  return process.platform === "darwin" ? keychain(service) : secretService(service);
}

function keychain(service: string): KeyStore {
  return {
    async read() {
      const { exitCode, output } = await runTool(["security", "find-generic-password", "-w", "-s", service]);
      return exitCode === KEYCHAIN_ITEM_NOT_FOUND ? "absent" : output;
    },
    write: (key) => runTool(["security", "-i"], `add-generic-password -a ${service} -s ${service} -w ${key}\n`),
  };
}

function secretService(service: string): KeyStore {
  return {
    async read() {
      const { exitCode, output } = await runTool(["secret-tool", "lookup", "service", service]);
      if (exitCode !== 1) return output;
      // Looking for the key fails both if it is missing and if it is locked. A search also lists locked ones.
      const search = await runTool(["secret-tool", "search", "service", service]);
      return search.exitCode === 0 && search.output === "" ? "absent" : undefined;
    },
    write: (key) => runTool(["secret-tool", "store", `--label=${service}`, "service", service], key),
  };
}

/** Encrypts with the user's key on Windows. The result has to be stored by the program itself. */
function protectedFile(file: string): KeyStore {
  const transform = async (direction: "Protect" | "Unprotect", base64: string) => {
    const bytes = "[Convert]::FromBase64String([Console]::In.ReadToEnd())";
    const result = `[Security.Cryptography.ProtectedData]::${direction}(${bytes}, $null, 'CurrentUser')`;
    const script = `Add-Type -AssemblyName System.Security; [Convert]::ToBase64String(${result})`;
    const { exitCode, output } = await runTool(powerShell(script), base64);
    return exitCode === 0 ? Buffer.from(output, "base64") : undefined;
  };
  return {
    read: () =>
      readFile(file, "base64").then(
        async (kept) => (await transform("Unprotect", kept))?.toString(),
        (error: NodeJS.ErrnoException) => (error.code === "ENOENT" ? "absent" : undefined),
      ),
    async write(key) {
      const kept = await transform("Protect", Buffer.from(key).toString("base64"));
      if (kept) await writeFile(file, kept, { flag: "wx", mode: 0o600, flush: true }).catch(ignore);
    },
  };
}
