/** Web search engines, which agents can use if the person has entered a key for one. */
import { z } from "zod";

/** The engines in the order in which they are tried. */
export const SEARCH_ENGINES = ["bocha", "zhipu", "tavily", "brave"] as const;
export type SearchEngineId = (typeof SEARCH_ENGINES)[number];

/** The keys themselves are never returned. */
export const SearchEnginesSchema = z.object({
  configured: z.array(z.enum(SEARCH_ENGINES)),
  /** False if the system has no store for secrets, so that keys are forgotten when the backend stops. */
  keysPersist: z.boolean(),
});
export type SearchEngines = z.infer<typeof SearchEnginesSchema>;

/** An empty value deletes the key. */
export const SearchKeySchema = z.object({ engineId: z.enum(SEARCH_ENGINES), value: z.string().trim().max(1024) });
