/**
 * Writes the proxy settings for the launcher's next start, since a running browser can't change them. The file contains
 * no login.
 */
import { mkdir, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { ProxySettings } from "../../shared/conversation/index.ts";
import { logFailure, type Settings } from "../base/index.ts";

export async function writeProxyHint({ configFolder }: Settings, proxy: ProxySettings): Promise<void> {
  if (!configFolder) return;
  const file = join(configFolder, "proxy-config-nodejs", "Config", "launcher-proxy-hint.conf");
  try {
    // Without this file, the browser uses the system's settings, including later changes.
    if (proxy.mode === "system") return await rm(file, { force: true });
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, hintOf(proxy));
  } catch (error) {
    logFailure("telling the launcher of the proxy failed", error);
  }
}

function hintOf({ mode, hostname, port, exceptions }: ProxySettings): string {
  if (mode === "none") return "enabled=false\n";
  return `enabled=true\nhostname=${hostname}\nport=${port}\nbypass=${exceptions}\n`;
}
