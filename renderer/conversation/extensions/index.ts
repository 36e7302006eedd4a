/** The extension centre: what widens the things that agents can do. */
export { ExtensionScreen } from "./extension-screen.tsx";
