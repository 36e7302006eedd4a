/** Sharing by link, in editions whose cloud offers that. */
export { useOffersShares } from "./offered.ts";
export { ShareButton } from "./share-button.tsx";
export { ShareLinkButton } from "./share-link-button.tsx";
