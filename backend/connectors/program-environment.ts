/** Builds the environment of a connector's program: the person's own variables, and none of the backend's secrets. */
import { homedir } from "node:os";
import { delimiter, dirname, join } from "node:path";

const PASSED_ON = new Set([
  "HOME",
  "LOGNAME",
  "USER",
  "SHELL",
  "TERM",
  "LANG",
  "TZ",
  "TMPDIR",
  "DISPLAY",
  "WAYLAND_DISPLAY",
  "XDG_RUNTIME_DIR",
  "DBUS_SESSION_BUS_ADDRESS",
  "APPDATA",
  "LOCALAPPDATA",
  "HOMEDRIVE",
  "HOMEPATH",
  "PATHEXT",
  "COMSPEC",
  "PROCESSOR_ARCHITECTURE",
  "PROGRAMDATA",
  "PROGRAMFILES",
  "PROGRAMFILES(X86)",
  "SYSTEMDRIVE",
  "SYSTEMROOT",
  "WINDIR",
  "TEMP",
  "TMP",
  "USERNAME",
  "USERPROFILE",
  "HTTP_PROXY",
  "HTTPS_PROXY",
  "ALL_PROXY",
  "NO_PROXY",
  "SSL_CERT_FILE",
  "NODE_EXTRA_CA_CERTS",
]);

export function programEnvironment(own: Readonly<Record<string, string>>): Record<string, string> {
  const inherited: Record<string, string> = {};
  for (const [name, value] of Object.entries(process.env)) {
    const key = name.toUpperCase();
    if (value !== undefined && (PASSED_ON.has(key) || key.startsWith("LC_"))) inherited[name] = value;
  }
  return { ...inherited, PATH: searchPath(process.env), ...own };
}

/**
 * The search path. A program that was started from the desktop doesn't have the folders from a terminal's profile,
 * which are needed for `npx` and `uvx`.
 */
function searchPath({ PATH = "", Path = PATH }: NodeJS.ProcessEnv): string {
  const usual =
    process.platform === "win32"
      ? []
      : [
          "/opt/homebrew/bin",
          "/usr/local/bin",
          ...[".local/bin", ".cargo/bin", ".bun/bin", ".deno/bin"].map((folder) => join(homedir(), folder)),
        ];
  return [...new Set([...Path.split(delimiter), ...usual, dirname(process.execPath)])].filter(Boolean).join(delimiter);
}
