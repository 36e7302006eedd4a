/** Search engines on the web, which agents can ask once the person has given a key for one. */
import { z } from "zod";

/** In the order in which they are asked. */
export const SEARCH_ENGINES = ["bocha", "zhipu", "tavily", "brave"] as const;
export type SearchEngineId = (typeof SEARCH_ENGINES)[number];

/** The key itself never comes back. */
export const SearchEnginesSchema = z.object({
  configured: z.array(z.enum(SEARCH_ENGINES)),
  /** Where the system keeps no keys, they are forgotten when the backend stops. */
  keysPersist: z.boolean(),
});
export type SearchEngines = z.infer<typeof SearchEnginesSchema>;

/** An empty value takes the key away. */
export const SearchKeySchema = z.object({ engineId: z.enum(SEARCH_ENGINES), value: z.string().trim().max(1024) });
