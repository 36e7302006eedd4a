import type { Permission, ViewSession } from "@quorvel/desktop";
import type { RendererLocationPolicy } from "./location-policy.ts";

const GRANTED: readonly Permission[] = ["fullscreen", "clipboard-write"];

/**
 * Restricts the session that all slides views share to the slides page. Without a handler, all downloads are refused.
 */
export function configureSlidesSession(session: ViewSession, policy: RendererLocationPolicy): void {
  // The development server sends its updates over a socket.
  const granted = policy.isDevelopment ? [...GRANTED, "loopback-network"] : GRANTED;
  session.setPermissionHandler((permission, url) => granted.includes(permission) && policy.allowsMainFrame(url));
  session.setDownloadHandler(undefined);
  session.setRequestFilter(({ url }) => ({ action: policy.allowsSubresource(url) ? "continue" : "cancel" }));
  session.setResponseHeadersFilter((headers, { resourceType, url }) => {
    if (resourceType !== "mainFrame" || !policy.allowsMainFrame(url)) return;
    headers.set("Content-Security-Policy", policy.contentSecurityPolicy());
  });
}
