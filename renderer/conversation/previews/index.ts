/** Shows files and attachments in the panel beside a thread. */
export { useHtmlHoverPrefetch } from "./hover-prefetch.ts";
export { openAttachmentPreview, openFileWithThread, openThreadFile, turnPage } from "./opening.ts";
export { usePreviewTabs } from "./preview-tabs.tsx";
