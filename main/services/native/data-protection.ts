/** Runs the host program to encrypt data for the current user. The data is only passed by the standard streams. */
import { errorMessage } from "../../../shared/index.ts";
import { sanitizeChildEnv } from "../child-env.ts";
import type { Site } from "../site.ts";
import { NativeServiceHostError } from "./errors.ts";
import { isNativeHostSupported, nativeHostCommand } from "./launch-spec.ts";
import { runToEnd } from "./run-to-end.ts";

interface DpapiRequest {
  readonly installation: Site;
  readonly mode: "dpapi-protect" | "dpapi-unprotect";
  readonly inputBase64: string;
  readonly timeoutMs?: number;
}

const failure = (what: string, options?: ErrorOptions) =>
  new NativeServiceHostError("NATIVE_DPAPI_HELPER_FAILED", `Native DPAPI helper ${what}`, options);

/** Encrypts or decrypts data, and returns it in base64. */
export async function runNativeDpapiHelper(request: DpapiRequest): Promise<string> {
  const { installation, mode, inputBase64, timeoutMs = 5000 } = request;
  if (!isNativeHostSupported(installation)) throw failure("is only supported on Windows");
  const { executable, args, cwd } = nativeHostCommand(installation, "native DPAPI helper", ["--mode", mode]);
  const env = sanitizeChildEnv(installation);
  const ending = await runToEnd(executable, args, { cwd, env, input: `${inputBase64}\n`, timeoutMs }).catch((cause) => {
    throw failure(`failed to start: ${errorMessage(cause)}`, { cause });
  });
  if (ending === "timed-out") throw failure(`timed out after ${timeoutMs}ms`);
  const { exitCode, signal, stdout, stderr } = ending;
  if (exitCode === 0 && stdout.trim()) return stdout.trim();
  const complaint = stderr.trim().slice(-2048);
  throw failure(`exited with code ${exitCode}${signal ? ` (${signal})` : ""}${complaint && `: ${complaint}`}`);
}
