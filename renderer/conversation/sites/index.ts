/** The person's web pages: their list, their previews, and the cards under the replies that made them. */
export { SiteDeliveries } from "./delivery/site-deliveries.tsx";
export { SitesPage } from "./list/sites-page.tsx";
export { SitePreview } from "./preview/site-preview.tsx";
export { SitePreviewPage } from "./preview/site-preview-page.tsx";
export { useKnownSites } from "./site-list.ts";
