/**
 * The files that people attach in the AI panel. A page refers to them by handles, and each handle only works for the
 * view that added the file.
 */
import { randomUUID } from "node:crypto";
import { realpath, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { classifyAttachmentName, validateAttachmentSize } from "../../../../ai-core/index.ts";
import { makePrivateFolder, PRIVATE_FILE_MODE, removeQuietly } from "../../../../machine/index.ts";
import type { AttachmentAddResult, AttachmentImage, AttachmentText } from "../../../../pptx-runtime/contract/index.ts";
import { displayName } from "../display-name.ts";
import { type Attachment, isImageOfType, readImage, readText, refusal } from "./reading.ts";

const MAX_FILES = 32;
const MAX_PATH_LENGTH = 16_384;
const DROP_TTL_MS = 30_000;
const DROP_TOKEN = /^drop:[\w-]{16,240}$/;

const NOT_FOUND = refusal("ATTACHMENT_NOT_FOUND");

type Accepted = AttachmentAddResult["accepted"][number];

/**
 * Manages the attachments. Values of the type `unknown` come unchecked from a page. The owner is the id of its view.
 */
export class PptxAttachmentBroker {
  readonly #attachments = new Map<unknown, Attachment>();
  readonly #drops = new Map<string, { readonly owner: number; readonly path: string; readonly expiresAt: number }>();

  constructor(private readonly spoolRoot: string) {}

  async registerDrop(owner: number, token: unknown, given: unknown): Promise<void> {
    if (typeof token !== "string" || !DROP_TOKEN.test(token)) throw new Error("ATTACHMENT_DROP_TOKEN_INVALID");
    if (typeof given !== "string" || !given || given.length > MAX_PATH_LENGTH)
      throw new Error("ATTACHMENT_DROP_PATH_INVALID");
    // The system's own error would reveal the path to the page.
    const path = await realpath(given).catch(() => Promise.reject(new Error("ATTACHMENT_UNREADABLE")));
    if (!(await stat(path)).isFile()) throw new Error("ATTACHMENT_NOT_FILE");
    this.#drops.set(token, { owner, path, expiresAt: Date.now() + DROP_TTL_MS });
  }

  /** Adds files that were dropped on the page. Each token can be used once. */
  async addDropTokens(owner: number, tokens: unknown): Promise<AttachmentAddResult> {
    if (!Array.isArray(tokens) || tokens.length > MAX_FILES) throw new Error("ATTACHMENT_DROP_LIST_INVALID");
    const paths: string[] = [];
    const refused: string[] = [];
    for (const token of tokens) {
      const drop = this.#drops.get(token);
      this.#drops.delete(token);
      if (drop?.owner === owner && drop.expiresAt >= Date.now()) paths.push(drop.path);
      else refused.push(typeof token === "string" ? "Dropped attachment has expired" : "Invalid dropped attachment");
    }
    const { accepted, rejected } = await this.#admitAll(owner, paths, false);
    return { accepted, rejected: [...refused, ...rejected] };
  }

  addPickedPaths(owner: number, paths: readonly string[]): Promise<AttachmentAddResult> {
    return this.#admitAll(owner, paths.slice(0, MAX_FILES), false);
  }

  async addPastedImage(owner: number, bytes: unknown, extension: unknown): Promise<AttachmentAddResult> {
    const format = classifyAttachmentName(`pasted.${typeof extension === "string" ? extension : ""}`);
    if (!(bytes instanceof Uint8Array) || format.kind !== "image" || validateAttachmentSize("image", bytes.length)) {
      return { accepted: [], rejected: ["Pasted content is not a supported image"] };
    }
    if (!isImageOfType(bytes, format.mime))
      return { accepted: [], rejected: ["Pasted image contents do not match its type"] };
    await makePrivateFolder(this.spoolRoot);
    const path = join(this.spoolRoot, `pasted-${randomUUID()}.${format.extension}`);
    await writeFile(path, bytes, { flag: "wx", mode: PRIVATE_FILE_MODE });
    return this.#admitAll(owner, [path], true);
  }

  async readText(owner: number, handle: unknown, offset?: unknown, maxChars?: unknown): Promise<AttachmentText> {
    const attachment = this.#attachments.get(handle);
    return attachment?.owner === owner ? readText(attachment, offset, maxChars) : NOT_FOUND;
  }

  async readImage(owner: number, handle: unknown): Promise<AttachmentImage> {
    const attachment = this.#attachments.get(handle);
    return attachment?.owner === owner ? readImage(attachment) : NOT_FOUND;
  }

  async revokeView(owner: number): Promise<void> {
    for (const [token, drop] of this.#drops) if (drop.owner === owner) this.#drops.delete(token);
    const owned = [...this.#attachments].filter(([, attachment]) => attachment.owner === owner);
    for (const [handle] of owned) this.#attachments.delete(handle);
    await Promise.all(owned.map(([, { pasted, path }]) => pasted && removeQuietly(path)));
  }

  dispose(): Promise<void> {
    this.#attachments.clear();
    this.#drops.clear();
    return rm(this.spoolRoot, { recursive: true, force: true });
  }

  async #admitAll(owner: number, paths: readonly string[], pasted: boolean): Promise<AttachmentAddResult> {
    const accepted: Accepted[] = [];
    const rejected: string[] = [];
    for (const path of paths) {
      const name = displayName(path, "attachment");
      const outcome = await this.#admit({ owner, name, path, pasted }).catch(() => "unreadable");
      if (typeof outcome === "string") rejected.push(`${name}: ${outcome}`);
      else accepted.push(outcome);
    }
    return { accepted, rejected };
  }

  /** Adds a file. If the file is refused, the result is a text with the reason. */
  async #admit(file: Omit<Attachment, "format" | "stamp">): Promise<Accepted | string> {
    const format = classifyAttachmentName(file.name);
    if (format.kind === "unsupported") return "unsupported attachment type";
    const path = await realpath(file.path);
    const stamp = await stat(path);
    const problem = stamp.isFile() ? validateAttachmentSize(format.kind, stamp.size) : "not a file";
    if (problem) return problem;
    const handle = `attachment:${randomUUID()}`;
    this.#attachments.set(handle, { ...file, format, path, stamp });
    return { path: handle, name: file.name, ext: format.extension, sizeBytes: stamp.size };
  }
}
