/** An error of a load, with the browser's code. */
import type { RequestFailure } from "../session/serve-request.ts";

const ERROR_NUMBERS: Readonly<Record<string, number>> = {
  ERR_FAILED: -2,
  ERR_ABORTED: -3,
  ERR_FILE_NOT_FOUND: -6,
  ERR_TIMED_OUT: -7,
  ERR_ACCESS_DENIED: -10,
  ERR_BLOCKED_BY_CLIENT: -20,
  ERR_NETWORK_CHANGED: -21,
  ERR_BLOCKED_BY_RESPONSE: -27,
  ERR_CONNECTION_CLOSED: -100,
  ERR_CONNECTION_RESET: -101,
  ERR_CONNECTION_REFUSED: -102,
  ERR_CONNECTION_ABORTED: -103,
  ERR_CONNECTION_FAILED: -104,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_INTERNET_DISCONNECTED: -106,
  ERR_SSL_PROTOCOL_ERROR: -107,
  ERR_ADDRESS_UNREACHABLE: -109,
  ERR_TUNNEL_CONNECTION_FAILED: -111,
  ERR_CONNECTION_TIMED_OUT: -118,
  ERR_PROXY_CONNECTION_FAILED: -130,
  ERR_CERT_COMMON_NAME_INVALID: -200,
  ERR_CERT_DATE_INVALID: -201,
  ERR_CERT_AUTHORITY_INVALID: -202,
  ERR_INVALID_URL: -300,
  ERR_UNKNOWN_URL_SCHEME: -302,
  ERR_TOO_MANY_REDIRECTS: -310,
  ERR_UNSAFE_PORT: -312,
  ERR_EMPTY_RESPONSE: -324,
  ERR_HTTP_RESPONSE_CODE_FAILURE: -379,
};
const GENERIC_FAILURE = -2;

export class LoadError extends Error {
  override readonly name = "LoadError";
  /** The browser's code, such as "ERR_CONNECTION_REFUSED"; "ERR_ABORTED" if another navigation has replaced the load. */
  readonly code: string;
  /** The browser's negative number of the error. For rare errors, this is the number of "ERR_FAILED". */
  readonly errorNumber: number;
  readonly url: string;

  constructor(code: string, url: string) {
    const errorNumber = ERROR_NUMBERS[code] ?? GENERIC_FAILURE;
    // The query is left out, since it can contain a secret and messages are logged.
    super(`${code} (${errorNumber}) loading '${url.replace(/[?#].*/s, "")}'`);
    this.code = code;
    this.errorNumber = errorNumber;
    this.url = url;
  }
}

export function codeOfFailure(failure: RequestFailure): string {
  return `ERR${failure.replace(/[A-Z]/g, "_$&").toUpperCase()}`;
}
