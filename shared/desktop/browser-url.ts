const MAX_URL_LENGTH = 8192;
const LOOPBACK_HOSTS = ["localhost", "127.0.0.1", "[::1]"];

/** Checks the address of a browser tab, which must be https, or http on this machine. Returns it in its normal form. */
export function normalizeBrowserUrl(text: string | undefined): string | undefined {
  // The URL parser would silently remove some of these characters.
  if (text === undefined || [...text].some((character) => character < " " || character === "\x7f")) return undefined;
  const trimmed = text.trim();
  if (trimmed.length > MAX_URL_LENGTH || !URL.canParse(trimmed)) return undefined;
  const { username, password, protocol, hostname, href } = new URL(trimmed);
  const isSafe = protocol === "https:" || (protocol === "http:" && LOOPBACK_HOSTS.includes(hostname));
  return isSafe && !username && !password ? href : undefined;
}
