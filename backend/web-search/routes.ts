import type { Handlers } from "../base/index.ts";
import { saveSearchKey, searchEngines } from "./keys.ts";

export const WEB_SEARCH_ROUTES = {
  searchEngines,

  async saveSearchKey(backend, { body }) {
    await saveSearchKey(backend, body.engineId, body.value);
    return searchEngines(backend);
  },
} satisfies Partial<Handlers>;
