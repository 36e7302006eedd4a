/**
 * Decides which addresses are reached without the proxy. The entries have the same meaning as in the browser's own
 * list.
 */
import { BlockList, isIP } from "node:net";
import { escapeRegExp } from "../../shared/index.ts";

/** The addresses of this computer, which no proxy can reach. */
const LOOPBACK = ["localhost", "*.localhost", "127.0.0.0/8", "::1"];

export function bypassesProxy(url: URL, exceptions: readonly string[]): boolean {
  const host = withoutBrackets(url.hostname);
  const port = url.port || (url.protocol === "https:" ? "443" : "80");
  return [...LOOPBACK, ...exceptions].some((entry) => matches(entry.toLowerCase(), host, port));
}

function matches(entry: string, host: string, port: string): boolean {
  if (entry === "<local>") return !host.includes(".") && isIP(host) === 0;
  const [, network = "", bits] = /^([\da-f:.]+)\/(\d+)$/.exec(entry) ?? [];
  if (bits) return isWithin(host, network, Number(bits));
  const [, name = entry, onlyPort = port] = isIP(entry) ? [] : (/^(?:\w+:\/\/)?(.+?)(?::(\d+))?$/.exec(entry) ?? []);
  const pattern = escapeRegExp(withoutBrackets(name).replace(/^\./, "*.")).replaceAll("\\*", ".*");
  return onlyPort === port && new RegExp(`^${pattern}$`).test(host);
}

function isWithin(host: string, network: string, bits: number): boolean {
  const family = isIP(host) === 6 ? "ipv6" : "ipv4";
  // macOS omits zeros at the end of addresses.
  const whole = network.includes(":") ? network : [...network.split("."), "0", "0", "0"].slice(0, 4).join(".");
  if (!isIP(host) || isIP(whole) !== isIP(host) || bits > (family === "ipv6" ? 128 : 32)) return false;
  const range = new BlockList();
  range.addSubnet(whole, bits, family);
  return range.check(host, family);
}

function withoutBrackets(host: string): string {
  return host.replace(/^\[(.*)\]$/, "$1");
}
