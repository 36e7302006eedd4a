/** Previews of files beside a thread. README.md lists the supported formats. */
export { CodeView } from "./code/code-view.tsx";
export { FilePreview } from "./file-preview.tsx";
export { PreviewLoading } from "./frame.tsx";
export { type PreviewHost, PreviewHostProvider, type ReportExportProps } from "./host.ts";
export { assemblePage } from "./html/assemble.ts";
export { drawnPage } from "./html/drawn-page.ts";
export { type PageStorage, withEntries } from "./html/page-storage.ts";
export { useHtmlHoverPrefetch } from "./html/prefetch.ts";
export { previewKindOf, readableName, slidePageNumber } from "./preview-kind.ts";
export { openLocalInDefaultApp } from "./toolbar/items.ts";
export { useWaitingVersion } from "./waiting-version.ts";
