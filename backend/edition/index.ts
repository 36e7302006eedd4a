/** Version and distribution policy. */
export { EDITION_ROUTES } from "./routes.ts";
