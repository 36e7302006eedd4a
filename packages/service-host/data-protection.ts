import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { openStringCipher } from "@quorvel/desktop/secrets";
import type { Settings } from "./settings.ts";

/** Encrypts or decrypts base64 data from standard input with the user's key in the system's key store. */
export async function transformProtectedData(mode: "dpapi-protect" | "dpapi-unprotect", { dataRoot }: Settings) {
  const input = (await text(process.stdin)).trim();
  const folder = join(dataRoot, "service-host");
  mkdirSync(folder, { recursive: true });
  const cipher = await openStringCipher("Quorvel service host", folder);
  if (!cipher) throw new Error("this system has no key store to protect data with");
  const output =
    mode === "dpapi-protect"
      ? Buffer.from(cipher.encrypt(input)).toString("base64")
      : cipher.decrypt(Buffer.from(input, "base64"));
  console.log(output);
}
