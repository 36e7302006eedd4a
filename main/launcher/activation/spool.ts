/**
 * The spool of documents to open: a private folder with a file for each envelope, whose extension changes from `.tmp`
 * to `.ready`, `.claimed` and `.done`. Several processes use it at once. Files are only created exclusively and
 * renamed, so an envelope is delivered at most once.
 */
import { randomUUID } from "node:crypto";
import * as fs from "node:fs";
import { join } from "node:path";
import { renameSync } from "@quorvel/service-host/held-files";
import { MIB, orElse, runUnobserved, sumOf } from "../../../shared/index.ts";
import { ENVELOPE_ID, MAX_AGE_MS, type OpenDocumentActivation, parseEnvelope } from "./envelope.ts";

interface Claim {
  readonly envelope: OpenDocumentActivation;
  /** Marks the envelope as delivered. */
  finish(): void;
}

const MAX_FILE_BYTES = 65_536;
const MAX_PENDING = 128;
const MAX_TOTAL_BYTES = 8 * MIB;
const PENDING = /^[0-9a-f-]+\.(tmp|ready|claimed)$/i;
const READY = /^[0-9a-f-]+\.ready$/i;
const KEPT_BY_COUNT = [
  [/^[0-9a-f-]+\.done$/i, 1024],
  [/^invalid-[0-9a-f-]+\.quarantine$/i, 128],
] as const;
const NEW_PRIVATE_FILE = { flag: "wx", mode: 0o600, flush: true };

/** The user's id. Undefined on Windows, which has neither file modes nor a way to flush a folder. */
const userId = process.getuid?.();

export function spoolFolder(userDataFolder: string): string {
  return join(userDataFolder, "pptx-activation-v2");
}

export function enqueuePptxActivation(root: string, request: OpenDocumentActivation): void {
  sweepPptxActivationSpool(root);
  const envelope = parseEnvelope(request);
  if (!envelope) throw new Error("PPTX_ACTIVATION_INVALID");
  const bytes = Buffer.from(`${JSON.stringify(envelope)}\n`);
  if (bytes.length > MAX_FILE_BYTES) throw new Error("PPTX_ACTIVATION_TOO_LARGE");
  const pending = namesLike(root, PENDING).flatMap((name) => safeRegular(join(root, name)) ?? []);
  if (pending.length >= MAX_PENDING || sumOf(pending.map(({ size }) => size)) + bytes.length > MAX_TOTAL_BYTES) {
    throw new Error("PPTX_ACTIVATION_SPOOL_FULL");
  }
  const stem = join(root, envelope.id);
  fs.writeFileSync(`${stem}.tmp`, bytes, NEW_PRIVATE_FILE);
  renameSync(`${stem}.tmp`, `${stem}.ready`);
  flushFolder(root);
}

export function claimPptxActivations(root: string): Claim[] {
  sweepPptxActivationSpool(root);
  return namesLike(root, READY)
    .slice(0, MAX_PENDING)
    .flatMap((name) => claim(root, name) ?? []);
}

export function sweepPptxActivationSpool(root: string, now = Date.now()): void {
  ensurePrivateRoot(root);
  const names = fs.readdirSync(root);
  const isStale = (name: string) => now - (safeRegular(join(root, name))?.mtimeMs ?? now) > MAX_AGE_MS;
  const stale = names.filter((name) => PENDING.test(name) && isStale(name));
  const surplus = KEPT_BY_COUNT.flatMap(([form, kept]) => names.filter((name) => form.test(name)).slice(0, -kept));
  for (const name of [...stale, ...surplus]) removeIfSafe(join(root, name));
}

function claim(root: string, name: string): Claim | undefined {
  const id = name.slice(0, -".ready".length);
  const [ready, claimed, done] = [join(root, name), join(root, `${id}.claimed`), join(root, `${id}.done`)];
  if (!ENVELOPE_ID.test(id) || safeRegular(done) || !safeRegular(ready) || !renames(ready, claimed)) return undefined;
  const envelope = readEnvelope(claimed);
  if (envelope?.id !== id) {
    renames(claimed, join(root, `invalid-${randomUUID()}.quarantine`));
    return undefined;
  }
  const finish = () => {
    removeIfSafe(claimed);
    // If the file exists already, the envelope is marked as done.
    runUnobserved(() => fs.writeFileSync(done, String(Date.now()), NEW_PRIVATE_FILE));
    flushFolder(root);
  };
  return { envelope, finish };
}

function readEnvelope(path: string): OpenDocumentActivation | undefined {
  return orElse(() => safeRegular(path) && parseEnvelope(JSON.parse(fs.readFileSync(path, "utf8"))), undefined);
}

function ensurePrivateRoot(root: string): void {
  if (!fs.lstatSync(root, { throwIfNoEntry: false })) fs.mkdirSync(root, { recursive: true, mode: 0o700 });
  const status = fs.lstatSync(root);
  if (!status.isDirectory()) throw new Error("PPTX_ACTIVATION_SPOOL_UNSAFE");
  if (userId === undefined) return;
  if (status.uid !== userId) throw new Error("PPTX_ACTIVATION_SPOOL_OWNER_INVALID");
  if ((status.mode & 0o777) !== 0o700) fs.chmodSync(root, 0o700);
}

/**
 * The status of a small regular file that belongs to this user alone. Undefined for anything else, which is never
 * deleted.
 */
function safeRegular(path: string): fs.Stats | undefined {
  const status = orElse(() => fs.lstatSync(path), undefined);
  const isOwn = status?.nlink === 1 && (userId === undefined || status.uid === userId);
  return status?.isFile() && isOwn && status.size <= MAX_FILE_BYTES ? status : undefined;
}

function namesLike(root: string, form: RegExp): string[] {
  return fs.readdirSync(root).filter((name) => form.test(name));
}

function removeIfSafe(path: string): void {
  if (safeRegular(path)) fs.rmSync(path, { force: true });
}

function renames(from: string, to: string): boolean {
  try {
    fs.renameSync(from, to);
    return true;
  } catch {
    return false;
  }
}

function flushFolder(root: string): void {
  if (userId === undefined) return;
  const folder = fs.openSync(root, "r");
  try {
    fs.fsyncSync(folder);
  } finally {
    fs.closeSync(folder);
  }
}
