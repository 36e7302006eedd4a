/**
 * Reads the system's proxy settings from the environment, or else from those of the desktop. This is plain JavaScript,
 * since the first start needs them for its downloads.
 */
import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { isIP } from "node:net";
import { homedir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";

/**
 * @typedef SystemProxy
 * @property {string} [http] the address of the proxy for servers with HTTP
 * @property {string} [https] that for servers with HTTPS
 * @property {readonly string[]} exceptions
 * @property {boolean} isScripted whether a script chooses the proxy, which only a browser can run
 */

/** PowerShell takes some seconds to start on a slow computer. */
const TOOL_TIMEOUT_MS = 6000;
const INTERNET_SETTINGS = "Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings";
/** This is also allowed where a company restricts PowerShell's language. */
const PRINT_SETTINGS = [
  `Get-ItemProperty -LiteralPath 'HKCU:\\${INTERNET_SETTINGS}'`,
  "Format-List ProxyEnable, ProxyServer, ProxyOverride, AutoConfigURL",
  "Out-String -Width 9999",
].join(" | ");

/** @returns {Promise<SystemProxy>} */
export async function readSystemProxy(system = process.platform, env = process.env) {
  const { http, https, exceptions = [], isScripted = false } = inEnvironment(env) ?? (await inSettings(system, env));
  return { http: asAddress(http), https: asAddress(https), exceptions, isScripted };
}

/** @param {NodeJS.ProcessEnv} env @returns {Partial<SystemProxy> | undefined} */
function inEnvironment(env) {
  const read = (/** @type {string} */ name) => env[name] || env[name.toUpperCase()];
  const http = read("http_proxy") ?? read("all_proxy");
  const https = read("https_proxy") ?? http;
  return http || https ? { http, https, exceptions: withSubdomains(read("no_proxy")?.split(/[\s,]+/)) } : undefined;
}

/** @param {NodeJS.Platform} system @param {NodeJS.ProcessEnv} env */
function inSettings(system, env) {
  if (system === "win32") return inRegistry();
  if (system === "darwin") return inNetworkServices();
  return env.XDG_CURRENT_DESKTOP?.includes("KDE") ? inPlasma(env) : inGnome();
}

/** @returns {Promise<Partial<SystemProxy>>} */
async function inRegistry() {
  // Some companies forbid the tools for the registry.
  const output =
    (await outputOf("reg", "query", `HKCU\\${INTERNET_SETTINGS}`)) ||
    (await outputOf("powershell.exe", "-NoProfile", "-NonInteractive", "-Command", PRINT_SETTINGS));
  const values = entriesOf(output, /^ *(\w+) +(?:REG_\w+|:)(.*)$/gm);
  if (Number(values.ProxyEnable) !== 1) return { isScripted: Boolean(values.AutoConfigURL) };
  const { ProxyServer: server = "", ProxyOverride: exceptions = "" } = values;
  // There is either a single proxy, or one for each protocol.
  const byProtocol = entriesOf(server, /(\w+)=([^;]*)/g);
  const { http, https } = server.includes("=") ? byProtocol : { http: server, https: server };
  return { http, https, exceptions: exceptions.split(";").filter(Boolean) };
}

/** @returns {Promise<Partial<SystemProxy>>} */
async function inNetworkServices() {
  const output = await outputOf("scutil", "--proxy");
  const values = entriesOf(output, /^\s+(\w+) : (.*)$/gm);
  const proxyFor = (/** @type {string} */ protocol) =>
    values[`${protocol}Enable`] === "1" ? `${values[`${protocol}Proxy`]}:${values[`${protocol}Port`]}` : undefined;
  const [, listed = ""] = /ExceptionsList : <array> \{([^}]*)\}/.exec(output) ?? [];
  const exceptions = Array.from(listed.matchAll(/\d+ : (.*)/g), ([, entry = ""]) => entry);
  return {
    http: proxyFor("HTTP"),
    https: proxyFor("HTTPS"),
    exceptions: values.ExcludeSimpleHostnames === "1" ? [...exceptions, "<local>"] : exceptions,
    isScripted: values.ProxyAutoConfigEnable === "1",
  };
}

/** @returns {Promise<Partial<SystemProxy>>} */
async function inGnome() {
  const output = await outputOf("gsettings", "list-recursively", "org.gnome.system.proxy");
  const values = entriesOf(output, /^org\.gnome\.system\.proxy[. ](\S+(?: host| port)?) (.*)$/gm);
  if (values.mode !== "'manual'") return { isScripted: values.mode === "'auto'" };
  const proxyFor = (/** @type {string} */ protocol) => {
    const host = values[`${protocol} host`]?.replaceAll("'", "");
    return host && `${host}:${values[`${protocol} port`]}`;
  };
  const ignored = values["ignore-hosts"]?.match(/[^'[\], ]+/g)?.filter((entry) => entry !== "@as");
  return { http: proxyFor("http"), https: proxyFor("https"), exceptions: withSubdomains(ignored) };
}

/** @param {NodeJS.ProcessEnv} env @returns {Promise<Partial<SystemProxy>>} */
async function inPlasma(env) {
  const file = join(env.XDG_CONFIG_HOME || join(homedir(), ".config"), "kioslaverc");
  const values = entriesOf(await readFile(file, "utf8").catch(() => ""), /^(\w+)(?:\[\$e\])?=(.*)$/gm);
  if (values.ProxyType !== "1") return { isScripted: ["2", "3"].includes(values.ProxyType ?? "") };
  return {
    // The port follows after a space.
    http: values.httpProxy?.replace(" ", ":"),
    https: values.httpsProxy?.replace(" ", ":"),
    exceptions: withSubdomains(values.NoProxyFor?.split(/[\s,]+/)),
  };
}

/**
 * Runs a program and returns its output. Empty if it is missing or fails.
 * @param {string} program
 * @param {string[]} args
 */
async function outputOf(program, ...args) {
  const options = { windowsHide: true, timeout: TOOL_TIMEOUT_MS };
  return promisify(execFile)(program, args, options).then(
    ({ stdout }) => stdout,
    () => "",
  );
}

/** @param {string} text @param {RegExp} line @returns {Record<string, string | undefined>} */
function entriesOf(text, line) {
  return Object.fromEntries(Array.from(text.matchAll(line), ([, name = "", value = ""]) => [name, value.trim()]));
}

/**
 * Adds subdomains to the exceptions, since a name stands for these here, too.
 * @param {readonly string[]} entries
 */
function withSubdomains(entries = []) {
  return entries
    .filter(Boolean)
    .flatMap((entry) => (/^[.*]|[/:]/.test(entry) || isIP(entry) ? entry : [entry, `.${entry}`]));
}

/** @param {string | undefined} text */
function asAddress(text) {
  if (!text) return undefined;
  const address = text.includes("://") ? text : `http://${text}`;
  return /^https?:/.test(address) && URL.canParse(address) ? address : undefined;
}
