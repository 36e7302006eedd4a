/** Publishes conversations and files under a link, in editions whose cloud offers that. */
export { MyShares } from "./my-shares.tsx";
export { buildShareQrSvg } from "./qr-svg.ts";
export { ShareButton } from "./share-button.tsx";
export { ShareLinkButton } from "./share-link-button.tsx";
