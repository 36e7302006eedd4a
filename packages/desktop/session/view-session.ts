/** A session: the rules for a group of pages. */
import { DesktopError } from "../base/errors.ts";
import { type Unsupported, unsupported } from "../base/unsupported.ts";
import type { DownloadRequest } from "../browser/downloads.ts";
import type { PermissionHandler } from "./permissions.ts";
import { StoredData } from "./stored-data.ts";

export type ResourceType =
  "mainFrame" | "subFrame" | "stylesheet" | "script" | "image" | "font" | "media" | "xhr" | "other";

export interface PageRequest {
  readonly pageId: number;
  /** The address in the program's form: `file:` for page files, the scheme itself for a private scheme. */
  readonly url: string;
  readonly method: string;
  readonly resourceType: ResourceType;
  readonly headers: Headers;
}

export type RequestDecision =
  | { readonly action: "continue"; readonly headers?: Headers }
  | { readonly action: "cancel" }
  | { readonly action: "answer"; readonly response: Response };

export type RequestFilter = (request: PageRequest) => RequestDecision | Promise<RequestDecision>;
/** Changes the response's headers in place. */
export type ResponseHeadersFilter = (headers: Headers, request: PageRequest) => void;
export type SchemeHandler = (request: Request, pageId: number) => Response | Promise<Response>;
/** Returns the path for saving a download, or undefined to refuse it. */
export type DownloadHandler = (
  download: DownloadRequest,
  pageId: number,
) => string | undefined | Promise<string | undefined>;

/** The rules as the platform uses them. If a rule throws an error, the request is refused. */
export interface SessionRules {
  readonly schemes: Map<string, SchemeHandler>;
  filterRequest?: RequestFilter | undefined;
  filterResponseHeaders?: ResponseHeadersFilter | undefined;
  permits?: PermissionHandler | undefined;
  placeDownload?: DownloadHandler | undefined;
}

const PRIVATE_SCHEME = /^[a-z][a-z0-9]*(-[a-z0-9]+)+$/;

export class ViewSession {
  readonly name: string;
  /**
   * Whether cookies and storage are kept between runs, as only in the default session. Pages of other sessions can't
   * see them.
   */
  readonly isPersistent: boolean;
  /** @internal */
  readonly rules: SessionRules = { schemes: new Map() };
  /** @internal */
  readonly storedData: StoredData;

  constructor(name: string, isPersistent: boolean) {
    this.name = name;
    this.isPersistent = isPersistent;
    this.storedData = new StoredData(isPersistent);
  }

  /** Handles `scheme://host/path` for the pages of this session. The name of the scheme must have a hyphen. */
  handleScheme(scheme: string, handler: SchemeHandler): void {
    if (!PRIVATE_SCHEME.test(scheme)) throw new DesktopError("DESKTOP_INVALID_ARGUMENT", `Invalid scheme: ${scheme}`);
    this.rules.schemes.set(scheme, handler);
  }

  unhandleScheme(scheme: string): void {
    this.rules.schemes.delete(scheme);
  }

  /**
   * Sets the filter for requests. It doesn't get `data:`, `blob:` and WebSockets. The latter can only be prevented by a
   * content-security policy.
   */
  setRequestFilter(filter: RequestFilter | undefined): void {
    this.rules.filterRequest = filter;
  }

  /** Sets the filter for the headers of all answers, including those of page files and private schemes. */
  setResponseHeadersFilter(filter: ResponseHeadersFilter | undefined): void {
    this.rules.filterResponseHeaders = filter;
  }

  /**
   * Sets the handler for permissions. It is called for each of them whenever the program loads a page, and the answers
   * apply to that origin alone.
   */
  setPermissionHandler(handler: PermissionHandler | undefined): void {
    this.rules.permits = handler;
  }

  /** Sets the handler for downloads. Without one, all are refused. */
  setDownloadHandler(handler: DownloadHandler | undefined): void {
    this.rules.placeDownload = handler;
  }

  /** Deletes the cookies and web storage of all sites that the session's open windows have shown. */
  clearStorage(): Promise<void> {
    return this.storedData.clear();
  }

  setProxy(): Unsupported {
    return unsupported("session-proxy");
  }
}
