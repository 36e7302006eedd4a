/** Sends requests that only the desktop may send to the local API: about the Excel add-in, and thumbnails of sites. */
import { isRecord } from "../../../shared/index.ts";
import { callLocalApi } from "./local-api.ts";

const TIMEOUT_MS = 90_000;

export interface OfficeAddinCall {
  readonly method?: "GET" | "POST";
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: object;
  readonly timeoutMs?: number;
}

/** Sends a request and returns its record, which is empty if there is none. */
export async function requestOfficeAddin(
  apiUrl: string | undefined,
  path: string,
  { timeoutMs = TIMEOUT_MS, ...call }: OfficeAddinCall = {},
): Promise<Record<string, unknown>> {
  const signal = AbortSignal.timeout(timeoutMs);
  const answer = await callLocalApi(apiUrl, { ...call, path, signal }).catch((error) => {
    throw signal.aborted ? new Error(`Office Add-in request timed out after ${timeoutMs}ms`) : error;
  });
  if (answer.status < 200 || answer.status > 299) throw new Error(`Office Add-in request failed (${answer.status})`);
  try {
    const record: unknown = JSON.parse(answer.body);
    return isRecord(record) ? record : {};
  } catch {
    return {};
  }
}
