/** Shares picked messages as a file, or as a page online in editions that offer that. */
export { ShareBar } from "./share-bar.tsx";
