/** The full program: from the splash page to the conversation page, and from a quit to the exit. See README.md. */
export { runLauncher } from "./launch.ts";
