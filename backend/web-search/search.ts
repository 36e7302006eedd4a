import { SEARCH_ENGINES, type SearchEngineId } from "../../shared/conversation/index.ts";
import { errorMessage, parsedJson } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";
import { fetchModel } from "../network/index.ts";
import { ENGINES, type FoundPage } from "./engines.ts";
import { keyRef } from "./keys.ts";

const TIMEOUT_MS = 30_000;

/** Searches with the first engine that has a key, and with the next one if that fails. */
export async function searchWeb(
  backend: Backend,
  query: string,
  count: number,
  signal: AbortSignal,
): Promise<readonly FoundPage[]> {
  const keys = await backend.keys.unlock();
  const failures: string[] = [];
  for (const engine of SEARCH_ENGINES) {
    const key = keys.read(keyRef(engine));
    if (key === undefined) continue;
    try {
      return await ask(backend, engine, ENGINES[engine].ask(query, key, count), signal);
    } catch (error) {
      signal.throwIfAborted();
      failures.push(`${engine}: ${errorMessage(error)}`);
    }
  }
  throw new Error(
    `The web can't be searched just now. Tell the person, who finds the keys in 设置 > 网络.\n${failures.join("\n")}`,
  );
}

async function ask(
  backend: Backend,
  engine: SearchEngineId,
  { address, headers, body }: ReturnType<(typeof ENGINES)[SearchEngineId]["ask"]>,
  signal: AbortSignal,
): Promise<readonly FoundPage[]> {
  const response = await fetchModel(backend, address, {
    method: body ? "POST" : "GET",
    headers: { ...headers, ...(body && { "content-type": "application/json" }) },
    ...(body && { body: JSON.stringify(body) }),
    signal: AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]),
    redirect: "error",
  });
  const answer = await response.text();
  const pages = response.ok ? ENGINES[engine].pages.safeParse(parsedJson(answer)).data : undefined;
  if (!pages) throw new Error(`HTTP ${response.status} ${answer.slice(0, 300)}`);
  return pages;
}
