/**
 * The web engine's proxy is set when it starts, long before any service runs. So the setting is read from a file that
 * the backend wrote in the previous run. Without that file, the system's settings apply.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { EngineSettings } from "@quorvel/desktop";
import { errorCode, errorMessage } from "../../shared/index.ts";
import { appendLog } from "./log.ts";

interface LauncherProxyHint {
  readonly enabled: boolean;
  readonly hostname: string;
  readonly port: string;
  readonly bypass: string;
}

function readLauncherProxyHint(appDataFolder: string): LauncherProxyHint | undefined {
  try {
    const text = readFileSync(join(appDataFolder, "proxy-config-nodejs", "Config", "launcher-proxy-hint.conf"), "utf8");
    const entries = [...text.matchAll(/^([^=\r\n]+)=(.*)$/gm)].map(([, key = "", value = ""]) => [
      key.trim(),
      value.trim(),
    ]);
    const { enabled = "", hostname = "", port = "", bypass = "" }: Record<string, string> = Object.fromEntries(entries);
    return { enabled: enabled.toLowerCase() === "true", hostname, port, bypass };
  } catch (error) {
    if (errorCode(error) !== "ENOENT") {
      appendLog(`[proxy-hint] failed to read hint: ${errorMessage(error)}`, "WARN", "proxy-hint");
    }
    return undefined;
  }
}

/** Converts a list of hosts without a proxy. The local services are always among them. */
function toProxyBypassRules(list: string): string {
  const entries = list.split(",").map((entry) => entry.trim().replace(/^\./, "*."));
  return [...new Set([...entries.filter(Boolean), "localhost", "127.0.0.1"])].join(";");
}

export function launcherProxy(appDataFolder: string): Pick<EngineSettings, "proxy"> {
  const hint = readLauncherProxyHint(appDataFolder);
  if (!hint) {
    appendLog("[proxy-hint] system — no proxy hint", "INFO", "proxy-hint");
    return {};
  }
  if (!hint.enabled || !hint.hostname || !hint.port) {
    appendLog("[proxy-hint] direct — no enabled proxy hint (--no-proxy-server)", "INFO", "proxy-hint");
    return { proxy: "direct" };
  }
  const address = `${hint.hostname}:${hint.port}`;
  const rules = toProxyBypassRules(hint.bypass);
  appendLog(`[proxy-hint] proxy — ${address} bypass=${rules}`, "INFO", "proxy-hint");
  return { proxy: { server: `http://${address}`, bypass: rules.split(";") } };
}
