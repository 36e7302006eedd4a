/** Determines which addresses belong to the slides page, and what that page may load. */
import { realpathSync } from "node:fs";
import { isAbsolute, posix, relative, sep } from "node:path";
import { fileURLToPath } from "node:url";

const MEDIA_SCHEME = "quorvel-pptx-media:";
const SERVER_ROUTES = /^\/(api|uploads|socket\.io)(\/|$)/;

type Location =
  | { readonly mode: "packaged"; readonly rootPath: string }
  | { readonly mode: "development"; readonly entry: URL; readonly routeRoot: string };

export class RendererLocationPolicy {
  readonly #location: Location;

  private constructor(location: Location) {
    this.#location = location;
  }

  static packaged({ rootPath, entryUrl }: { rootPath: string; entryUrl: string }): RendererLocationPolicy {
    const root = realpathSync.native(rootPath);
    if (!isFileWithin(root, new URL(entryUrl))) {
      throw new Error("The packaged PPT renderer entry must be a file inside rendererRoot");
    }
    return new RendererLocationPolicy({ mode: "packaged", rootPath: root });
  }

  static development(options: { entryUrl: string; routeRoot: string }): RendererLocationPolicy {
    const entry = new URL(options.entryUrl);
    if (!/^https?:$/.test(entry.protocol) || !["127.0.0.1", "[::1]"].includes(entry.hostname)) {
      throw new Error("The development PPT renderer must use an exact loopback URL");
    }
    const routeRoot = posix.join("/", options.routeRoot, "/");
    if (!isWithinRouteRoot(entry.pathname, routeRoot)) {
      throw new Error("The development PPT renderer entry must be inside routeRoot");
    }
    return new RendererLocationPolicy({ mode: "development", entry, routeRoot });
  }

  get isDevelopment(): boolean {
    return this.#location.mode === "development";
  }

  /**
   * Whether the main frame may load an address. The results aren't cached, since a link may later lead to another file.
   */
  allowsMainFrame(rawUrl: string): boolean {
    const location = this.#location;
    try {
      const url = new URL(rawUrl);
      if (location.mode === "packaged") return isFileWithin(location.rootPath, url);
      const { entry, routeRoot } = location;
      if (url.origin !== entry.origin) return false;
      return routeRoot === "/" ? url.pathname === entry.pathname : isWithinRouteRoot(url.pathname, routeRoot);
    } catch {
      return false;
    }
  }

  allowsSubresource(rawUrl: string): boolean {
    if (rawUrl.startsWith("data:") || rawUrl.startsWith(`${MEDIA_SCHEME}//resource/`)) return true;
    const location = this.#location;
    const isBlob = rawUrl.startsWith("blob:");
    const address = isBlob ? rawUrl.slice("blob:".length) : rawUrl;
    if (location.mode === "packaged") return this.allowsMainFrame(address);
    if (!URL.canParse(address)) return false;

    const { entry, routeRoot } = location;
    const url = new URL(address);
    if (isBlob) return url.origin === entry.origin;
    if (this.allowsMainFrame(address)) return true;
    if (url.host !== entry.host || SERVER_ROUTES.test(url.pathname)) return false;
    return (
      url.origin === entry.origin || (url.origin === socketOrigin(entry) && isWithinRouteRoot(url.pathname, routeRoot))
    );
  }

  contentSecurityPolicy(): string {
    // The development server adds inline scripts to the page, and connects to them by a socket.
    const server = this.#location.mode === "development" ? this.#location.entry : undefined;
    return [
      "default-src 'none'",
      `script-src 'self'${server ? " 'unsafe-inline'" : ""}`,
      "style-src 'self' 'unsafe-inline'",
      "img-src 'self' data: blob:",
      "font-src 'self' data:",
      `media-src 'self' data:${server ? " blob:" : ""} ${MEDIA_SCHEME}`,
      "object-src 'none'",
      "frame-src 'none'",
      "worker-src 'self' blob:",
      "base-uri 'none'",
      "form-action 'none'",
      `connect-src ${server ? `${server.origin} ${socketOrigin(server)}` : "'none'"}`,
    ].join("; ");
  }
}

/** Whether an address is a file in this folder. Throws if the file doesn't exist. */
function isFileWithin(rootPath: string, url: URL): boolean {
  if (url.protocol !== "file:") return false;
  const way = relative(rootPath, realpathSync.native(fileURLToPath(url)));
  return way.split(sep)[0] !== ".." && !isAbsolute(way);
}

function isWithinRouteRoot(pathname: string, routeRoot: string): boolean {
  try {
    const decoded = decodeURIComponent(pathname);
    return !decoded.includes("\\") && !decoded.includes("\0") && posix.normalize(decoded).startsWith(routeRoot);
  } catch {
    return false;
  }
}

function socketOrigin({ protocol, host }: URL): string {
  return `${protocol === "https:" ? "wss:" : "ws:"}//${host}`;
}
