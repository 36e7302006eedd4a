/** The first screen after signing in. */
export { HomeScreen, SignedIn } from "../conversation/index.ts";
