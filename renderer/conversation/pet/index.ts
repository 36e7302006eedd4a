/** The desktop pet, as the conversation page knows it. */
export { followDesktopPet } from "./follow.ts";
