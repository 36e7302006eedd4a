/** Office programs on Chinese systems write text as GB 18030 or as UTF-16 with its mark. Nothing for what is no text. */
export function decodeText(bytes: Buffer): string | undefined {
  const marked = { fffe: "utf-16le", feff: "utf-16be" }[bytes.toString("hex", 0, 2)];
  if (!marked && bytes.includes(0)) return undefined;
  for (const encoding of marked ? [marked] : ["utf-8", "gb18030"]) {
    try {
      return new TextDecoder(encoding, { fatal: true }).decode(bytes);
    } catch {
      // Not in this encoding.
    }
  }
  return undefined;
}
