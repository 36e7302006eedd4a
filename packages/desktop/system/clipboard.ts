/** The system clipboard, by media type. Pictures are "image/png", whatever form another program gave them. */
import { createHash } from "node:crypto";
import type { SystemPage } from "./system-page.ts";

/**
 * The types that all programs know. Others are written as custom web formats, for which programs outside the browser
 * have to look.
 */
const SYSTEM_TYPES = ["text/plain", "text/html", "image/png"];
const CUSTOM_PREFIX = "web ";

export class Clipboard {
  readonly #page: SystemPage;
  /**
   * The data that were last written. They are usually also the ones that are read, and reading a long text from the
   * browser takes a second.
   */
  readonly #written = new Map<string, { readonly data: Buffer; readonly digest: string }>();

  /** @internal */
  constructor(page: SystemPage) {
    this.#page = page;
  }

  async types(): Promise<string[]> {
    const types = await this.#page.call("clipboardTypes");
    return types.map((type) => (type.startsWith(CUSTOM_PREFIX) ? type.slice(CUSTOM_PREFIX.length) : type));
  }

  async read(type: string): Promise<Uint8Array | undefined> {
    const written = this.#written.get(type);
    const read = await this.#page.call("readClipboard", browserType(type), written?.digest ?? null);
    if (read === "as written") return written && Buffer.from(written.data);
    return read === null ? undefined : Buffer.from(read.base64, "base64");
  }

  /** Replaces the whole content in a single step. Rejects, without changing anything, if a picture can't be decoded. */
  async write(formats: Readonly<Record<string, Uint8Array | string>>): Promise<void> {
    const bytes = Object.entries(formats).map(([type, data]) => [type, Buffer.from(data)] as const);
    await this.#page.call(
      "writeClipboard",
      bytes.map(([type, data]) => [browserType(type), data.toString("base64")] as const),
    );
    this.#written.clear();
    for (const [type, data] of bytes)
      this.#written.set(type, { data, digest: createHash("sha256").update(data).digest("base64") });
  }

  /** Returns a function that tells whether the last written data is still there. It is faster than reading the data. */
  watchWritten(): () => Promise<boolean> {
    const digests = [...this.#written].map(([type, { digest }]) => [browserType(type), digest] as const);
    return async () => this.#page.call("clipboardHolds", digests);
  }

  async readText(): Promise<string> {
    return new TextDecoder().decode(await this.read("text/plain"));
  }

  writeText(text: string): Promise<void> {
    return this.write({ "text/plain": text });
  }
}

function browserType(type: string): string {
  return SYSTEM_TYPES.includes(type) ? type : CUSTOM_PREFIX + type;
}
