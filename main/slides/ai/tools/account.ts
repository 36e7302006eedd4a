/**
 * The account for Brellow's tool. A person counts as signed in if the tool can be run and has a key. The key isn't
 * verified.
 */
import { asObject, asText } from "../../../../ai-core/index.ts";
import { ended } from "../../../../shared/index.ts";
import type { AiCall } from "../service/state.ts";
import { BRW_PACKAGE } from "./brw-installation.ts";
import { GENERATE_TIMEOUT_MS, type RestrictedBrwRunner, SEARCH_TIMEOUT_MS } from "./brw-runner.ts";

export async function brwStatus({ service }: AiCall) {
  const { brw } = service.options;
  return brw.available() ? { available: true, ...(await emailOf(brw)) } : { available: false };
}

export async function aiBrwStatus({ service }: AiCall, withEmail?: boolean) {
  const { brw } = service.options;
  return brw.available() ? { loggedIn: true, ...(withEmail && (await emailOf(brw))) } : { loggedIn: false };
}

/** Starts the tool's own sign-in. The page learns the result by requesting the status. */
export function aiBrwLogin({ service }: AiCall): void {
  const { brw } = service.options;
  if (!brw.entry()) throw new Error(`The pinned ${BRW_PACKAGE} runtime is not installed`);
  if (brw.available()) return;
  service.login ??= ended(brw.run(["login"], GENERATE_TIMEOUT_MS)).then(() => {
    service.login = undefined;
  });
}

async function emailOf(brw: RestrictedBrwRunner): Promise<{ email?: string }> {
  const result = await brw.run(["login-info"], SEARCH_TIMEOUT_MS).catch(() => null);
  const email = asText(asObject(asObject(result).data).email);
  return email ? { email } : {};
}
