/**
 * Determines which addresses are outside of the public internet. This is used for all requests whose target comes from
 * others.
 */
import { BlockList, isIP } from "node:net";

const BLOCKED_RANGES = [
  "0.0.0.0/8", // the current network
  "10.0.0.0/8", // private
  "100.64.0.0/10", // carrier-grade NAT
  "127.0.0.0/8", // loopback
  "169.254.0.0/16", // link-local
  "172.16.0.0/12", // private
  "192.0.0.0/24", // protocol assignments
  "192.0.2.0/24", // documentation
  "192.168.0.0/16", // private
  "198.18.0.0/15", // benchmarking
  "198.51.100.0/24", // documentation
  "203.0.113.0/24", // documentation
  "224.0.0.0/3", // multicast, reserved and broadcast
  "::/96", // unspecified, loopback and IPv4-compatible
  "2001:2::/48", // benchmarking
  "2001:db8::/32", // documentation
  "fc00::/7", // unique local
  "fe80::/10", // link-local
  "fec0::/10", // site-local
  "ff00::/8", // multicast
];

const BLOCKED_SUFFIXES = [".localhost", ".local", ".internal"];

/** IPv4-mapped IPv6 addresses are compared with the IPv4 ranges. */
const BLOCKED = new BlockList();
for (const range of BLOCKED_RANGES) {
  const [network = "", prefix] = range.split("/");
  BLOCKED.addSubnet(network, Number(prefix), familyOf(network));
}

const TRANSLATED = new BlockList();
TRANSLATED.addSubnet("64:ff9b::", 96, "ipv6");

function familyOf(address: string): "ipv4" | "ipv6" {
  return address.includes(":") ? "ipv6" : "ipv4";
}

/** Texts that aren't IP addresses are blocked as well. */
export function isBlockedRemoteAddress(address: string): boolean {
  const [withoutZone = ""] = address.split("%");
  if (isIP(withoutZone) === 0) return true;
  const judged = translatedIpv4(withoutZone) ?? withoutZone;
  return BLOCKED.check(judged, familyOf(judged));
}

/** Returns the IPv4 address within an IPv6 address, as used on networks without IPv4. */
function translatedIpv4(address: string): string | undefined {
  if (familyOf(address) === "ipv4" || !TRANSLATED.check(address, "ipv6")) return undefined;
  const [, tail = ""] = hostOf(new URL(`http://[${address}]`)).split("::");
  const [low = 0, high = 0] = tail
    .split(":")
    .map((group) => Number.parseInt(group || "0", 16))
    .reverse();
  return [high >> 8, high & 255, low >> 8, low & 255].join(".");
}

/** Names that never belong to a public host, even if they resolve to a public address. */
export function isBlockedHostName(host: string): boolean {
  const name = `.${host.toLowerCase().replace(/\.$/, "")}`;
  return name === "." || BLOCKED_SUFFIXES.some((suffix) => name.endsWith(suffix));
}

/** The host name of a URL. An IPv6 address has no brackets. */
export function hostOf(url: URL): string {
  return url.hostname.replace(/^\[|\]$/g, "");
}
