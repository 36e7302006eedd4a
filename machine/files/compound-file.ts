import { bufferView } from "../../ooxml/index.ts";

/** The first bytes of MS-CFB files, which contain legacy Office documents and encrypted packages. */
const CFB_MAGIC = Buffer.from([0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1]);
const ENCRYPTED_STREAM_NAME = Buffer.from("EncryptedPackage", "utf16le");

/** The kind of a compound file. Undefined for any other file, such as a ZIP package. */
export function cfbKind(bytes: Uint8Array): "encrypted" | "legacy" | undefined {
  const file = bufferView(bytes);
  if (!file.subarray(0, CFB_MAGIC.length).equals(CFB_MAGIC)) return undefined;
  return file.includes(ENCRYPTED_STREAM_NAME) ? "encrypted" : "legacy";
}
