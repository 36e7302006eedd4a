/** A request that the browser has paused until it is told how to continue. */
import type { Protocol } from "devtools-protocol";
import type { Channel } from "./connection.ts";

export type HeaderList = readonly (readonly [name: string, value: string])[];

const REDIRECT_STATUSES = [301, 302, 303, 307, 308];

export class PausedRequest {
  readonly details: Protocol.Fetch.RequestPausedEvent;
  readonly #browser: Channel;

  constructor(browser: Channel, details: Protocol.Fetch.RequestPausedEvent) {
    this.#browser = browser;
    this.details = details;
  }

  get url(): string {
    return this.details.request.url + (this.details.request.urlFragment ?? "");
  }

  /** Whether the request was paused a second time, when the server's answer or a network error is available. */
  get isAnswered(): boolean {
    return this.details.responseStatusCode !== undefined || this.details.responseErrorReason !== undefined;
  }

  get responseHeaders(): HeaderList {
    return (this.details.responseHeaders ?? []).map(({ name, value }) => [name, value]);
  }

  /** The address to which the server redirects the request. */
  get redirectUrl(): string | undefined {
    const location = this.responseHeaders.find(([name]) => name.toLowerCase() === "location")?.[1];
    const isRedirect = location !== undefined && REDIRECT_STATUSES.includes(this.details.responseStatusCode ?? 0);
    return isRedirect && URL.canParse(location, this.url) ? new URL(location, this.url).href : undefined;
  }

  proceed(changes: { readonly headers?: HeaderList | undefined; readonly pauseAgain?: boolean } = {}): void {
    this.#browser.post("Fetch.continueRequest", {
      requestId: this.details.requestId,
      ...(changes.headers && { headers: entries(changes.headers) }),
      ...(changes.pauseAgain && { interceptResponse: true }),
    });
  }

  proceedWithResponseHeaders(status: number, headers: HeaderList): void {
    const { requestId } = this.details;
    this.#browser.post("Fetch.continueResponse", {
      requestId,
      responseCode: status,
      responseHeaders: entries(headers),
    });
  }

  /**
   * Ends the request with an error. With `Aborted`, a page that wanted to navigate stays as it is. All other reasons
   * show an error page.
   */
  fail(errorReason: Protocol.Network.ErrorReason): void {
    this.#browser.post("Fetch.failRequest", { requestId: this.details.requestId, errorReason });
  }

  answer(status: number, headers: HeaderList, body: Uint8Array = new Uint8Array()): void {
    this.#browser
      .send("Fetch.fulfillRequest", {
        requestId: this.details.requestId,
        responseCode: status,
        responseHeaders: entries(headers),
        body: Buffer.from(body.buffer, body.byteOffset, body.byteLength).toString("base64"),
      })
      .catch(() => this.fail("Failed"));
  }

  async responseBody(): Promise<Uint8Array> {
    const { body, base64Encoded } = await this.#browser.send("Fetch.getResponseBody", {
      requestId: this.details.requestId,
    });
    return Buffer.from(body, base64Encoded ? "base64" : "utf8");
  }
}

function entries(headers: HeaderList): Protocol.Fetch.HeaderEntry[] {
  return headers.map(([name, value]) => ({ name, value }));
}
