/** Parses the program's own addresses, each of which requests an action. */

export const URL_SCHEMES = ["quorvel", "lumaro"] as const;

export type DesktopActivation =
  | { readonly kind: "none" | "launch" }
  | { readonly kind: "open"; readonly quickAction: string }
  | { readonly kind: "thread"; readonly threadId: string }
  | { readonly kind: "oauth"; readonly oauthQuery: string }
  | { readonly kind: "connector"; readonly connectorQuery: string };

const NONE = { kind: "none" } as const;

export function isSchemeUri(text: string): boolean {
  return URL_SCHEMES.some((scheme) => text.startsWith(`${scheme}://`));
}

/** Returns the requested action. Its kind is "none" if the address is malformed, incomplete or another program's. */
export function parseActivationUri(uri: string): DesktopActivation {
  if (!URL.canParse(uri)) return NONE;
  const { protocol, host, pathname, searchParams } = new URL(uri);
  if (!isSchemeUri(`${protocol}//`)) return NONE;
  if (protocol === "lumaro:" && host === "launch") return { kind: "launch" };
  if (host === "open") {
    const quickAction = searchParams.get("quickAction");
    return quickAction ? { kind: "open", quickAction } : NONE;
  }
  if (pathname === "/callback" && (host === "oauth" || host === "connector")) {
    const query = callbackQuery(searchParams);
    if (!query) return NONE;
    return host === "oauth" ? { kind: host, oauthQuery: query } : { kind: host, connectorQuery: query };
  }
  const threadId = searchParams.get("threadId");
  return threadId ? { kind: "thread", threadId } : NONE;
}

function callbackQuery(parameters: URLSearchParams): string | undefined {
  const [code, state, error] = ["code", "state", "error"].map((name) => encodeURIComponent(parameters.get(name) ?? ""));
  if (error) return `error=${error}`;
  return code && state ? `code=${code}&state=${state}` : undefined;
}
