/** Connects the conversation page to the desktop pet. */
export { followDesktopPet } from "./follow.ts";
