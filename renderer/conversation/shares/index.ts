/** Handing on what was said: picked messages become a file, or a page online where the edition offers that. */
export { ShareBar } from "./share-bar.tsx";
