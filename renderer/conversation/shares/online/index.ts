/** Sharing by link, in editions whose cloud offers that. */
export { ShareButton } from "./share-button.tsx";
export { ShareLinkButton } from "./share-link-button.tsx";
