/** Presentations and workbooks of the person's own, and the way to all of them. */
export { DocumentCover, SlidePicture } from "./cover.tsx";
export { DocumentsPage } from "./documents-page.tsx";
export { editsDocuments, followOwnDocuments, goToDocuments, recoverWithoutThread } from "./own-documents.ts";
export { StartDocuments } from "./starting.tsx";
