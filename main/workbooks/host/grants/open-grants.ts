/**
 * Grants the opening of files that the system has handed over or the person has chosen. Each grant allows one open
 * within a minute, and only while the file is unchanged.
 */
import { randomBytes } from "node:crypto";
import { lstat, realpath, stat } from "node:fs/promises";
import { extname, isAbsolute, parse } from "node:path";

const TTL_MS = 60_000;
const MAX_OUTSTANDING = 1024;
const MAX_PATH_BYTES = 4096;

/** The types of files that the system hands over. */
const ASSOCIATED: readonly string[] = [".xlsx"];

interface GrantedFile {
  readonly path: string;
  readonly extensions: readonly string[];
  /** The file's ids as big integers, since those of Windows exceed the exact range of numbers. */
  readonly dev: bigint;
  readonly ino: bigint;
}

export class XlsxOpenGrantBroker {
  readonly #grants = new Map<string, GrantedFile & { readonly expiresAt: number }>();
  readonly #now: () => number;

  constructor(now = Date.now) {
    this.#now = now;
  }

  async issue(path: string, extensions = ASSOCIATED): Promise<string> {
    const file = await checkFile(path, extensions);
    this.sweepExpired();
    if (this.#grants.size >= MAX_OUTSTANDING) throw new Error("XLSX_OPEN_GRANT_CAPACITY");
    const id = `xlsx-grant:${randomBytes(24).toString("base64url")}`;
    this.#grants.set(id, { ...file, expiresAt: this.#now() + TTL_MS });
    return id;
  }

  /** Uses up a grant, and returns the file's real path. The grant is used up even if this fails. */
  async consume(id: string): Promise<string> {
    const grant = this.#grants.get(id);
    this.#grants.delete(id);
    if (!grant || grant.expiresAt < this.#now()) throw new Error("XLSX_OPEN_GRANT_INVALID");
    const { path, dev, ino } = await checkFile(grant.path, grant.extensions);
    if (path !== grant.path || dev !== grant.dev || ino !== grant.ino) throw new Error("XLSX_OPEN_TARGET_CHANGED");
    return path;
  }

  revoke(id: string): void {
    this.#grants.delete(id);
  }

  clear(): void {
    this.#grants.clear();
  }

  sweepExpired(): void {
    for (const [id, { expiresAt }] of this.#grants) if (expiresAt < this.#now()) this.#grants.delete(id);
  }
}

async function checkFile(given: string, extensions: readonly string[]): Promise<GrantedFile> {
  if (!isPlainPath(given) || !isWorkbookPath(given, extensions)) throw new Error("XLSX_OPEN_PATH_INVALID");
  // A link could be redirected to another file between the check and the opening.
  if (!(await lstat(given)).isFile()) throw new Error("XLSX_OPEN_NOT_REGULAR");
  const path = await realpath(given);
  if (!isWorkbookPath(path, extensions)) throw new Error("XLSX_OPEN_PATH_INVALID");
  const file = await stat(path, { bigint: true });
  if (!file.isFile()) throw new Error("XLSX_OPEN_NOT_REGULAR");
  return { path, extensions, dev: file.dev, ino: file.ino };
}

function isWorkbookPath(path: string, extensions: readonly string[]): boolean {
  return Buffer.byteLength(path) <= MAX_PATH_BYTES && extensions.includes(extname(path).toLowerCase());
}

/** Tells whether a path is written in its only plain form: without detours, doubled separators or control characters. */
function isPlainPath(path: string): boolean {
  const steps = path.slice(parse(path).root.length).split(/[\\/]/);
  return (
    isAbsolute(path) &&
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for.
    !/[\u0000-\u001f\u007f]/.test(path) &&
    !steps.some((step) => step === "" || step === "." || step === "..")
  );
}
