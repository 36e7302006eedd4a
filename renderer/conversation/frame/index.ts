/** The frame around every screen. */
export { NotFoundScreen } from "./error-screens.tsx";
export { Offered } from "./offered.tsx";
export { PageRoot } from "./page-root.tsx";
export { SignedIn } from "./signed-in.tsx";
