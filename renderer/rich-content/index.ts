/** Messages of agents with all kinds of content. README.md describes what they can contain. */

export { decodeAddress, isPortableAddress, isWebAddress, type MediaPlaces, mediaSourceOf } from "./addresses.ts";
export { askWorker, WorkerFailure } from "./ask-worker.ts";
export { dataUrlOf } from "./data-url.ts";
export { markdownOfText, markdownPicture } from "./export/block-text.ts";
export { exportMessages } from "./export/export-messages.ts";
export { PAPER_COLORS } from "./export/paper-colors.ts";
export { type Replies, type RichContentHost, RichContentProvider } from "./host.ts";
export { CopyImageButton } from "./images/copy-image-button.tsx";
export { ImagePreviewDialog } from "./images/image-preview-dialog.tsx";
export { WebFileOffer } from "./images/web-file-offer.tsx";
export { InlineText } from "./inline/inline-text.tsx";
export { Link } from "./inline/links.tsx";
export { CHAT_DIALECT } from "./markdown/dialect.ts";
export { withHeaderAsCode } from "./markdown/document-header.ts";
export { isDrawable, READ_AT_ONCE } from "./markdown/effort.ts";
export { ELEMENTS as MARKDOWN_ELEMENTS } from "./markdown/elements.tsx";
export { MarkdownTree } from "./markdown/markdown-tree.tsx";
export { parseInWorker } from "./markdown/parse-in-worker.ts";
export { MarkdownContent, type MarkdownContentProps } from "./markdown-content.tsx";
export { useMedia } from "./media.ts";
export { askPage, ScriptFrame } from "./script-frame.tsx";
export { extensionOf, fileIconForName } from "./text/file-icon.ts";
export { audioBlocksIn, plainMessageText } from "./text/message-layout.ts";
export { redactSensitiveText } from "./text/redact.ts";
export { extractToolFilePath, extractToolFilePaths } from "./text/tool-paths.ts";
export { WebFiles } from "./web-files.ts";
