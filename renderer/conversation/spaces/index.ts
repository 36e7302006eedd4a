/** Cloud documents, in editions whose cloud has them. */
export { isCloudDocument } from "./document-address.ts";
export { DocumentPreview } from "./document-preview.tsx";
export { followDocumentSession } from "./document-session.ts";
export { TessaryPage } from "./tessary-page.tsx";
