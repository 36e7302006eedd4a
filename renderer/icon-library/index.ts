/** Icons that people put into their documents. */
export { ICON_LIBRARY, type LibraryIcon } from "./icons.ts";
