/** The keys for search engines, which are stored together with those of the providers. */
import { SEARCH_ENGINES, type SearchEngineId, type SearchEngines } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";

export const keyRef = (engine: SearchEngineId) => `search-engine ${engine}`;

const hasKey = ({ keys }: Backend, engine: SearchEngineId) => keys.has(keyRef(engine));

export function canSearch(backend: Backend): boolean {
  return SEARCH_ENGINES.some((engine) => hasKey(backend, engine));
}

export async function searchEngines(backend: Backend): Promise<SearchEngines> {
  const { persist } = await backend.keys.unlock();
  return { configured: SEARCH_ENGINES.filter((engine) => hasKey(backend, engine)), keysPersist: persist };
}

export async function saveSearchKey(backend: Backend, engine: SearchEngineId, key: string): Promise<void> {
  if (key) (await backend.keys.unlock()).keep(keyRef(engine), key);
  else backend.keys.forget(keyRef(engine));
}
