/**
 * Keeps generated pages on disk until they are inserted. A marker can be used once, by the view and the access for
 * which it was issued.
 */
import { randomBytes, randomUUID } from "node:crypto";
import { constants, lstat, mkdir, open, rm } from "node:fs/promises";
import { join } from "node:path";
import {
  PRIVATE_FOLDER_MODE,
  removeQuietly,
  sha256,
  withOpenFile,
  writeBytesAtomically,
} from "../../../machine/index.ts";
import { AsyncMutex, MIB, sumOf } from "../../../shared/index.ts";

const MAX_PAGE_BYTES = 128 * MIB;
const MAX_PROFILE_BYTES = 512 * MIB;
const MAX_ITEMS = 64;
const TTL_MS = 600_000;

interface Grant {
  readonly path: string;
  readonly hash: string;
  readonly size: number;
  readonly ownerWebContentsId: number;
  readonly ownerAccessToken: string;
  readonly expiresAt: number;
}

export class PptxGeneratedPageBroker {
  readonly #grants = new Map<string, Grant>();
  /** Runs one call at a time. Otherwise two calls could use the same marker, and many pages pass the quota together. */
  readonly #turn = new AsyncMutex();

  constructor(private readonly folder: string) {}

  issue(bytes: Uint8Array, ownerWebContentsId: number, ownerAccessToken: string): Promise<string> {
    return this.#turn.run(async () => {
      const size = bytes.length;
      if (size === 0 || size > MAX_PAGE_BYTES) throw new TypeError("Generated page size is invalid");
      await this.#sweep();
      const reserved = sumOf([...this.#grants.values()].map((grant) => grant.size));
      if (this.#grants.size >= MAX_ITEMS || reserved + size > MAX_PROFILE_BYTES) {
        throw new Error("Generated page spool quota exceeded");
      }
      await prepareSpool(this.folder);
      const path = join(this.folder, `${randomUUID()}.pptx`);
      await writeBytesAtomically(path, bytes);
      const marker = `quorvel-generated:${randomBytes(24).toString("base64url")}`;
      const expiresAt = Date.now() + TTL_MS;
      this.#grants.set(marker, { path, hash: sha256(bytes), size, ownerWebContentsId, ownerAccessToken, expiresAt });
      return marker;
    });
  }

  /** Uses up the markers. If one is invalid, none is used up. */
  consume(markers: readonly string[], viewId: number, accessToken: string): Promise<Uint8Array[]> {
    return this.#turn.run(async () => {
      await this.#sweep();
      if (new Set(markers).size < markers.length) throw new Error("Generated-page markers must be unique");
      const grants = markers.map((marker) => {
        const grant = this.#grants.get(marker);
        if (grant?.ownerWebContentsId === viewId && grant.ownerAccessToken === accessToken) return grant;
        throw new Error("Unknown, expired, or foreign generated-page marker");
      });
      const pages = await Promise.all(grants.map(readVerified));
      await this.#revoke((grant) => grants.includes(grant));
      return pages;
    });
  }

  revokeView(viewId: number): Promise<void> {
    return this.#turn.run(() => this.#revoke((grant) => grant.ownerWebContentsId === viewId));
  }

  dispose(): Promise<void> {
    return this.#turn.run(() => {
      this.#grants.clear();
      return rm(this.folder, { recursive: true, force: true });
    });
  }

  #sweep(): Promise<void> {
    return this.#revoke(({ expiresAt }) => expiresAt <= Date.now());
  }

  async #revoke(isDue: (grant: Grant) => boolean): Promise<void> {
    for (const [marker, grant] of this.#grants) {
      if (!isDue(grant)) continue;
      this.#grants.delete(marker);
      await removeQuietly(grant.path);
    }
  }
}

async function prepareSpool(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true, mode: PRIVATE_FOLDER_MODE });
  const status = await lstat(folder);
  const isOurs = status.uid === (process.getuid?.() ?? status.uid);
  if (!status.isDirectory() || !isOurs) throw new Error("Generated page spool is unsafe");
}

function readVerified({ path, size, hash }: Grant): Promise<Uint8Array> {
  return withOpenFile(open(path, constants.O_RDONLY | constants.O_NOFOLLOW), async (file) => {
    const status = await file.stat();
    const bytes = status.isFile() && status.size === size ? await file.readFile() : undefined;
    if (bytes && sha256(bytes) === hash) return bytes;
    throw new Error("Generated page artifact failed integrity verification");
  });
}
