/** Looking things up on the web, with the search engines that the person has a key for. */
export { canSearch } from "./keys.ts";
export { WEB_SEARCH_ROUTES } from "./routes.ts";
export { searchWeb } from "./search.ts";
