/** Finds the places that a tool's input refers to: web addresses and files on this computer, anywhere in its texts. */
import { existsSync, readdirSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { orElse } from "../../shared/index.ts";

interface NamedPlaces {
  /** The addresses as they are written, by host. */
  readonly addresses: ReadonlyMap<string, ReadonlySet<string>>;
  /** The absolute paths of the files. */
  readonly files: ReadonlySet<string>;
}

export function addressesAndFilesIn(input: unknown): NamedPlaces {
  const addresses = new Map<string, Set<string>>();
  const files = new Set<string>();
  for (const [name, text] of textsIn(input)) {
    for (const [host, address] of addressesIn(text, ADDRESS_FIELD.test(name)))
      addresses.set(host, (addresses.get(host) ?? new Set()).add(address));
    for (const file of filesIn(text)) files.add(file);
  }
  return { addresses, files };
}

/** The texts in a value, each with the name of its field. */
function textsIn(value: unknown, name = ""): [string, string][] {
  // Invisible characters are removed, since they could hide what follows them.
  if (typeof value === "string") return [[name, value.replace(/\p{Cf}/gu, "").trim()]];
  if (Array.isArray(value)) return value.flatMap((item) => textsIn(item, name));
  // Names are searched as well, since they can contain as much as their values.
  if (value && typeof value === "object")
    return Object.entries(value).flatMap(([key, inner]) => [["", key] as [string, string], ...textsIn(inner, key)]);
  return [];
}

const ADDRESS_FIELD = /ur[il]s?$|^(href|links?|host(name)?|domain|web_?site)$/i;
/** Matches the rest of an address, up to the next part of the sentence. */
const REST = String.raw`[^\s"'\x60<>，；！？、（）【】《》“”‘’]+`;
const FILE_ENDING = "(?:[cm]?[jt]sx?|json|css|html?|php|md|py|sh|txt|csv|pdf|docx?|xlsx?|pptx?|zip|png|jpe?g)";
/** Excludes codes of shares, such as "600519.SH/000858.SZ", which end like hosts. */
const NO_HOST = String.raw`(?!\d+\.(?:s[hz]|hk|bj|us)\b)`;
const ENDING = String.raw`(?!${FILE_ENDING}\b)(?:xn--[a-z\d-]+|[a-z]{2,})`;
/**
 * Matches a name in a script other than Latin. There are no spaces between a name and Chinese words before it, so a
 * part of it has to be in a single script.
 */
const FOREIGN = String.raw`(?:(?![a-z])[\p{L}\p{M}]){1,63}`;
const HOST = String.raw`${NO_HOST}(?:(?:[a-z\d-]{1,63}|${FOREIGN})\.)+${ENDING}`;
const LATIN_HOST = String.raw`${NO_HOST}(?:[a-z\d-]{1,63}\.)+${ENDING}`;
const FOREIGN_HOST = String.raw`(?:(?:[a-z\d-]{1,63}|${FOREIGN})\.)+${FOREIGN}`;
const NUMERIC_HOST = String.raw`(?:\d{1,3}\.){3}\d{1,3}(?![\d.])`;
const PORT = String.raw`:\d{2,5}`;
/** Matches what follows a host. A host alone, such as "example.com", transfers no information. */
const MORE = String.raw`[\\/?#]`;
const START = String.raw`(?<![\w.@\\/-])`;
const ADDRESSES = [
  String.raw`(?<![a-z\d+.-])(?:[a-z\d+.-]+:[\\/]{2,}|https?:[\\/]?)${REST}`,
  String.raw`(?<![\w:.\\/-])[\\/]{2}${REST}`,
  String.raw`${START}www\.${REST}`,
  String.raw`${START}(?:${HOST}|${FOREIGN_HOST})(?:${PORT})?${MORE}[^\s?=]{0,999}\?[^\s?=]{1,99}=${REST}`,
  `${START}(?:${HOST}|${FOREIGN_HOST}|localhost)${PORT}${MORE}${REST}`,
  // "10.0.0.0/24" is a network and no address.
  String.raw`${START}${NUMERIC_HOST}(?:${PORT})?(?!/\d{1,2}(?![^\s，；！？、（）。]))${MORE}${REST}`,
  String.raw`${START}\[[\da-f:.]+\](?:${PORT})?${MORE}${REST}`,
  // In a formula, such a text can be a division, as in "total.price/total.count", so it only counts after Chinese text.
  String.raw`(?<=\p{Script=Han}\s{0,3})${LATIN_HOST}${MORE}${REST}`,
].map((pattern) => new RegExp(pattern, "giu"));
const BARE_ADDRESS = new RegExp(`^${HOST}(?::\\d|${MORE})${REST}$`, "iu");

/** Matches characters that browsers treat as dots. */
const OTHER_DOTS = /(?<=[a-z\d])[。．｡](?=[a-z\d])/gi;

function addressesIn(written: string, isAddress: boolean): [host: string, address: string][] {
  const text = written.replace(OTHER_DOTS, ".");
  const found = ADDRESSES.flatMap((pattern) => text.match(pattern) ?? []).flatMap(withHost);
  // Tools that expect an address use the whole text and ignore its line breaks.
  const whole = isAddress || URL.canParse(text) || BARE_ADDRESS.test(text) ? withHost(text) : [];
  const all = new Map([...whole, ...found]);
  // The address may continue after a space.
  return [...all].map(([host, address]) => [host, text.startsWith(address) ? text : address]);
}

function withHost(address: string): [host: string, address: string][] {
  const [, scheme = "", slashes = "", rest = ""] =
    /^(?:([a-z\d+.-]+):(?!\d))?([\\/]*)(.*)$/is.exec(address.replace(/[\t\r\n]/g, "")) ?? [];
  const host = orElse(() => new URL(`https://${rest}`).host, "");
  const isOfWeb = /^(https?|)$/i.test(scheme);
  const isNamed = /\.|^localhost\b|^\[/.test(host) || (isOfWeb && scheme !== "");
  return host && isNamed && (isOfWeb || slashes.length > 1) ? [[host, address]] : [];
}

/**
 * In Chinese, there is no space between a path and the text around it. But "bin/lib" doesn't contain the path "/lib",
 * and "苹果/Windows" doesn't contain a folder.
 */
const PATH_AMONG_WORDS = /(?<![\w.~\\/-])(?:(?:file:|~|[a-z]:|\.{1,2})[\\/]|[\\/](?=[^\\/]+[\\/.]))[\x21-\x7e]+/gi;

/** Matches the beginning of an absolute path, and the rest of its line. */
const ROOTED = /(?<![\w.~\\/<-])(~[\\/]|[a-z]:[\\/]|\/(?=[^\\/\s]+\/))(?=([^\r\n]{1,4096}))/gi;

/**
 * Finds a path that may contain spaces, as in "C:\Users\Li Lei". Only the existing folders show where it ends in a
 * sentence.
 */
function writtenBelow(folder: string, rest: string): string | undefined {
  const start = rest.toLowerCase();
  const names = orElse(() => readdirSync(folder), []).filter((name) => start.startsWith(name.toLowerCase()));
  if (names.length === 0) return undefined;
  const length = Math.max(...names.map((name) => name.length));
  const path = join(folder, rest.slice(0, length));
  return /^[\\/][^\\/\s]/.test(rest.slice(length)) ? writtenBelow(path, rest.slice(length + 1)) : path;
}

/** Finds paths of existing files. Others may belong to another service. */
function filesIn(text: string): string[] {
  const words = text.split(/[\s"'`<>|=,;，。；：！？、（）()【】《》“”‘’]+/u).filter((word) => /[\\/]|^\./.test(word));
  const bare = words.flatMap((word) => word.match(PATH_AMONG_WORDS) ?? []);
  const rooted = [...text.matchAll(ROOTED)].flatMap(
    ([, root = "", rest = ""]) => writtenBelow(root.replace("~", homedir), rest) ?? [],
  );
  // A word that ends with a folder is only the beginning of a path.
  const others = [text, ...words, ...bare].filter(
    (word) => !/[\\/]$/.test(word) || !rooted.some((path) => path.startsWith(word)),
  );
  return [...new Set([...others, ...rooted].flatMap((word) => fileAt(word) ?? []))];
}

const MAX_PATH_LENGTH = 4096;

/** Resolves a path like a program that was started in the home folder, as connectors are. */
function fileAt(named: string): string | undefined {
  if (named.length > MAX_PATH_LENGTH || named.includes("\0")) return undefined;
  const written = /^file:/i.test(named) ? orElse(() => fileURLToPath(named), "") : named;
  // Checking the path would send a request to another computer.
  if (/^\\\\[^\\/]+[\\/]/.test(written)) return written;
  const path = resolve(homedir(), written.replace(/^~(?=[\\/]|$)/, homedir()).replace(/^\/+/, "/"));
  // Most services use "/" and "." for their own root.
  if (/^[\s./\\]*$/.test(written) || !existsSync(path)) return undefined;
  // A single word may only have the same name as a folder by chance.
  return /[\\/]|^[.~]/.test(written) || statSync(path).isFile() ? path : undefined;
}
