/**
 * Sites: web pages that agents have made for the person. This folder has their list, their previews, and their cards
 * below replies.
 */
export { SiteDeliveries } from "./delivery/site-deliveries.tsx";
export { SitesPage } from "./list/sites-page.tsx";
export { SitePreview } from "./preview/site-preview.tsx";
export { SitePreviewPage } from "./preview/site-preview-page.tsx";
export { useKnownSites } from "./site-list.ts";
