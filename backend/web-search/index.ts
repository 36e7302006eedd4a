/** Searches the web with the search engines for which the person has a key. */
export { canSearch } from "./keys.ts";
export { WEB_SEARCH_ROUTES } from "./routes.ts";
export { searchWeb } from "./search.ts";
