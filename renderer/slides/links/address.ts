const SCHEMES = ["http:", "https:", "mailto:", "tel:", "ftp:"];
/** Matches an address that names its scheme. Digits after the colon are a port, except in a telephone number. */
const SCHEME_RE = /^(?:tel:|[a-z][a-z\d+.-]*:(?!\d+(?:[/?#]|$)))/i;
const MAIL_RE = /^[^\s/@]+@[^\s/@]+\.[^\s/@]+$/;

/**
 * Completes a typed address, so that it can be opened. Undefined if it isn't an address, or if it would run a program.
 */
export function normalizeAddress(typed: string): string | undefined {
  const text = typed.trim();
  const address = SCHEME_RE.test(text) ? text : MAIL_RE.test(text) ? `mailto:${text}` : `https://${text}`;
  const url = URL.canParse(address) ? new URL(address) : undefined;
  return url && SCHEMES.includes(url.protocol) && !url.host.includes("%") ? address : undefined;
}
