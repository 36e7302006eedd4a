/** The desktop pet: its window, and the requests that feed it. */
export { DesktopPet } from "./desktop-pet.ts";
export { petHandlers } from "./handlers.ts";
