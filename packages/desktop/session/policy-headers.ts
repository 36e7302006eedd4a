/** Makes a response's policy headers mean in a view what they would mean in a window of their own. */
import { schemeOrigin } from "./addresses.ts";

const POLICY = "Content-Security-Policy";

/** To the browser a view is a frame, but its page has not been framed by anybody that it need fear. */
export function liftFramingBan(headers: Headers): void {
  headers.delete("X-Frame-Options");
  rewritePolicy(headers, (words) => (words[0]?.toLowerCase() === "frame-ancestors" ? [] : words));
}

/** A policy that admits a private scheme must also admit the origin that the scheme is served from. */
export function admitSchemeOrigins(headers: Headers, schemes: Iterable<string>): void {
  for (const scheme of schemes) {
    rewritePolicy(headers, (words) => (words.includes(`${scheme}:`) ? [...words, schemeOrigin(scheme)] : words));
  }
}

/** Policies are separated by commas, their directives by semicolons. Text that needs no change is kept as it is. */
function rewritePolicy(headers: Headers, rewrite: (words: readonly string[]) => readonly string[]): void {
  const rewritten = headers.get(POLICY)?.replace(/[^;,]+/g, (directive) => {
    const words = directive.trim().split(/\s+/);
    const changed = rewrite(words);
    return changed === words ? directive : ` ${changed.join(" ")}`;
  });
  if (rewritten !== undefined) headers.set(POLICY, rewritten);
}
