/** What whoever is signed in sees first. */
export { HomeScreen, SignedIn } from "../conversation/index.ts";
