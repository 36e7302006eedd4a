/**
 * Inspects files from outside in a separate process, so that a malicious file can only make its own inspection fail.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { type FileHandle, mkdtemp, open, rm } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { makePrivateFolder, PRIVATE_FILE_MODE } from "../../../../machine/index.ts";
import { ended, MIB, orElse, parsedJson } from "../../../../shared/index.ts";
import { isWithinImageBounds, type MediaKind, type MediaUtilityInspection, REFUSAL_CODE } from "./inspection.ts";

interface Policy {
  readonly wallMs: number;
  readonly maxInputBytes: number;
  readonly maxOldSpaceMb: number;
}

interface SupervisorOptions {
  readonly workerPath: string;
  readonly spoolRoot: string;
  readonly policies?: Partial<Record<MediaKind, Partial<Policy>>>;
}

interface Input {
  readonly kind: MediaKind;
  /** The file's extension, in lower case and without the dot. */
  readonly extension: string;
}

export interface MediaUtilityRequest extends Input {
  readonly byteLength: number;
  readonly inputFile: FileHandle;
}

const DEFAULT_POLICIES: Record<MediaKind, Policy> = {
  image: { wallMs: 10_000, maxInputBytes: 64 * MIB, maxOldSpaceMb: 128 },
  media: { wallMs: 60_000, maxInputBytes: 512 * MIB, maxOldSpaceMb: 384 },
  model3d: { wallMs: 60_000, maxInputBytes: 256 * MIB, maxOldSpaceMb: 384 },
};

const MAX_METADATA_BYTES = 4 * MIB;

const upTo = (min: number, max: number) => z.int().min(min).max(max);
const POLICY = z.object({ wallMs: upTo(1, 120_000), maxInputBytes: upTo(1, 2048 * MIB), maxOldSpaceMb: upTo(32, 768) });

const ANSWER = z.discriminatedUnion("ok", [
  z.object({ ok: z.literal(false), code: z.string().regex(REFUSAL_CODE) }),
  z.object({
    ok: z.literal(true),
    byteLength: z.number(),
    natural: z.object({ width: z.number(), height: z.number() }).refine(isWithinImageBounds).nullish(),
    unplayableAudioCodec: z
      .string()
      .regex(/^[\w .+-]{1,32}$/)
      .nullish(),
  }),
]);

export class PptxMediaUtilitySupervisor {
  readonly #options: SupervisorOptions;
  readonly #children = new Set<ChildProcess>();
  #isDisposed = false;

  constructor(options: SupervisorOptions) {
    this.#options = options;
  }

  async inspect({ kind, extension, byteLength, inputFile }: MediaUtilityRequest): Promise<MediaUtilityInspection> {
    const { wallMs, maxOldSpaceMb } = this.#admit({ kind, extension }, byteLength);
    const child = spawn(process.execPath, [`--max-old-space-size=${maxOldSpaceMb}`, this.#options.workerPath], {
      detached: true,
      windowsHide: true,
      stdio: ["ignore", "pipe", "ignore", inputFile.fd],
      env: {
        QUORVEL_MEDIA_UTILITY_KIND: kind,
        QUORVEL_MEDIA_UTILITY_EXTENSION: extension,
        QUORVEL_MEDIA_UTILITY_BYTES: String(byteLength),
      },
    });
    this.#children.add(child);
    try {
      return parseInspection(await outputOf(child, wallMs), byteLength);
    } finally {
      this.#children.delete(child);
    }
  }

  async inspectBytes({ bytes, ...input }: Input & { readonly bytes: Uint8Array }): Promise<MediaUtilityInspection> {
    this.#admit(input, bytes.length);
    await makePrivateFolder(this.#options.spoolRoot);
    const folder = await mkdtemp(join(this.#options.spoolRoot, "job-"));
    let inputFile: FileHandle | undefined;
    try {
      inputFile = await open(join(folder, "input.bin"), "wx+", PRIVATE_FILE_MODE);
      await inputFile.writeFile(bytes);
      return await this.inspect({ ...input, byteLength: bytes.length, inputFile });
    } finally {
      if (inputFile) await ended(inputFile.close());
      await rm(folder, { recursive: true, force: true, maxRetries: 3 });
    }
  }

  dispose(): void {
    this.#isDisposed = true;
    for (const child of this.#children) kill(child);
    this.#children.clear();
  }

  #admit({ kind, extension }: Input, byteLength: number): Policy {
    if (this.#isDisposed) throw new Error("MEDIA_UTILITY_DISPOSED");
    if (!/^[a-z0-9]{1,12}$/.test(extension)) throw new Error("MEDIA_UTILITY_ARGUMENT_INVALID");
    const policy = POLICY.safeParse({ ...DEFAULT_POLICIES[kind], ...this.#options.policies?.[kind] }).data;
    if (!policy) throw new Error("MEDIA_UTILITY_POLICY_INVALID");
    if (!upTo(1, policy.maxInputBytes).safeParse(byteLength).success) throw new Error("MEDIA_UTILITY_RESOURCE_LIMIT");
    return policy;
  }
}

function outputOf(child: ChildProcess, wallMs: number): Promise<string> {
  return new Promise((resolve, reject) => {
    const chunks: Buffer[] = [];
    let total = 0;
    const giveUp = (code: string) => {
      clearTimeout(timer);
      kill(child);
      reject(new Error(code));
    };
    const timer = setTimeout(giveUp, wallMs, "MEDIA_UTILITY_TIMEOUT");
    child.stdout?.on("data", (chunk: Buffer) => {
      total += chunk.length;
      if (total > MAX_METADATA_BYTES) giveUp("MEDIA_UTILITY_OUTPUT_INVALID");
      else chunks.push(chunk);
    });
    child.on("error", () => giveUp("MEDIA_UTILITY_UNAVAILABLE"));
    child.on("close", (exitCode) => {
      clearTimeout(timer);
      if (exitCode === 0) resolve(Buffer.concat(chunks).toString());
      else reject(new Error("MEDIA_UTILITY_FAILED"));
    });
  });
}

/** Kills a child process, with its process group if the system has these. */
function kill(child: ChildProcess): void {
  const { pid } = child;
  if (pid !== undefined && !orElse(() => process.kill(-pid, "SIGKILL"), false)) child.kill("SIGKILL");
}

/** Parses the worker's result. It is validated, since the malicious file may have taken control of the worker. */
function parseInspection(output: string, byteLength: number): MediaUtilityInspection {
  const answer = ANSWER.safeParse(parsedJson(output)).data;
  if (answer?.ok === false) throw new Error(answer.code);
  if (answer?.byteLength !== byteLength) throw new Error("MEDIA_UTILITY_OUTPUT_INVALID");
  const { natural, unplayableAudioCodec } = answer;
  return { byteLength, ...(natural && { natural }), ...(unplayableAudioCodec && { unplayableAudioCodec }) };
}
