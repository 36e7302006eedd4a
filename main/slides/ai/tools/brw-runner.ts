/**
 * Runs Brellow's tool. Only a few commands are allowed. The tool gets few environment variables, and only files that
 * were prepared for it.
 */
import { execFile } from "node:child_process";
import { realpath, stat } from "node:fs/promises";
import { dirname, isAbsolute, sep } from "node:path";
import { promisify } from "node:util";
import { asObject, type JsonValue } from "../../../../ai-core/index.ts";
import { compact, isOneOf, MIB, orElse } from "../../../../shared/index.ts";
import { BRW_PACKAGE, type BrwLocation, findEntry, findKey, PINNED_BRW_VERSION } from "./brw-installation.ts";

const MAX_BRW_OUTPUT_BYTES = 32 * MIB;
const ALLOWED_COMMANDS = ["login-info", "login", "search", "img-search", "img", "download", "media-analyze"];
const MEDIA_FLAGS: Readonly<Record<string, string>> = { img: "--image_urls", "media-analyze": "--media_urls" };

export const SEARCH_TIMEOUT_MS = 60_000;
export const GENERATE_TIMEOUT_MS = 600_000;

interface BrwOptions extends BrwLocation {
  /** The folder in which media inputs must be. */
  readonly allowedSpoolRoot: string;
  readonly home: string;
  readonly env: NodeJS.ProcessEnv;
}

/** Makes a text from outside safe as an argument: one that begins with a blank is never taken for an option. */
export function asValue(text: string): string {
  return text.startsWith("-") ? ` ${text}` : text;
}

export class RestrictedBrwRunner {
  #found: { readonly entry: string | undefined } | undefined;

  constructor(readonly options: BrwOptions) {}

  /** Finds the tool's key. It isn't cached, so that a sign-in has an effect at once. */
  apiKey(): string {
    return findKey(this.options.env, this.options.home);
  }

  entry(): string | undefined {
    this.#found ??= { entry: findEntry(this.options) };
    return this.#found.entry;
  }

  available(): boolean {
    return this.apiKey() !== "" && this.entry() !== undefined;
  }

  async run(args: readonly string[], timeoutMs: number): Promise<JsonValue> {
    const [command] = args;
    if (!isOneOf(command, ALLOWED_COMMANDS)) throw new Error("Unsupported BRW command");
    await checkMediaInputs(args, MEDIA_FLAGS[command], this.options.allowedSpoolRoot);
    const entry = this.entry();
    if (!entry) throw new Error(`The pinned ${BRW_PACKAGE}@${PINNED_BRW_VERSION} runtime is not installed`);
    const { PATH, HOME, USERPROFILE, TMPDIR } = this.options.env;
    const { stdout, stderr } = await promisify(execFile)(process.execPath, [entry, ...args, "--output", "json"], {
      cwd: dirname(entry),
      env: compact({
        PATH,
        HOME,
        USERPROFILE,
        TMPDIR,
        BRW_NO_AUTO_UPDATE: "1",
        BRW_API_KEY: this.apiKey() || undefined,
      }),
      timeout: timeoutMs,
      maxBuffer: MAX_BRW_OUTPUT_BYTES,
      windowsHide: true,
    });
    if (stderr && !stdout) throw new Error("The BRW runtime failed without a result");
    const result = parseBrwOutput(stdout);
    if ((asObject(result).status ?? "ok") !== "ok") throw new Error("The BRW runtime reported an error");
    return result;
  }
}

async function checkMediaInputs(args: readonly string[], flag: string | undefined, spoolRoot: string): Promise<void> {
  if (!flag || !args.includes(flag)) return;
  const following = args.slice(args.indexOf(flag) + 1);
  const nextOption = following.findIndex((argument) => argument.startsWith("-"));
  const inputs = nextOption < 0 ? following : following.slice(0, nextOption);
  if (inputs.length === 0) throw new Error(`${flag} requires at least one owned spool file`);
  for (const input of inputs) {
    if (!isAbsolute(input)) throw new Error("BRW media input must be an owned absolute spool path");
    const path = await realpath(input);
    if (!path.startsWith((await realpath(spoolRoot)) + sep))
      throw new Error("BRW media input is outside the owned spool");
    if (!(await stat(path)).isFile()) throw new Error("BRW media input must be a regular file");
  }
}

/** Parses the tool's output. There may be lines about its progress before the result. */
function parseBrwOutput(output: string): JsonValue {
  const starts = [...output.matchAll(/^[ \t]*[{[]/gm)].map(({ index }) => index);
  for (const start of [0, ...starts.reverse()]) {
    const result = orElse((): JsonValue => JSON.parse(output.slice(start).trim()), undefined);
    if (result !== undefined) return result;
  }
  throw new Error("The BRW runtime returned malformed output");
}
