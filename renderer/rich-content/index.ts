/** What agents write, as people see it; README.md tells what a message can hold. */

export { decodeAddress, isPortableAddress, isWebAddress, mediaSourceOf, useMediaSource } from "./addresses.ts";
export { dataUrlOf } from "./data-url.ts";
export { ErrorBoundary } from "./error-boundary.tsx";
export { markdownOfText, markdownPicture } from "./export/block-text.ts";
export { exportMessages } from "./export/export-messages.ts";
export { type Replies, type RichContentHost, RichContentProvider, type RichReply } from "./host.ts";
export { CopyImageButton } from "./images/copy-image-button.tsx";
export { ImagePreviewDialog } from "./images/image-preview-dialog.tsx";
export { InlineText } from "./inline/inline-text.tsx";
export { Link } from "./inline/links.tsx";
export { CHAT_DIALECT } from "./markdown/dialect.ts";
export { ELEMENTS as MARKDOWN_ELEMENTS } from "./markdown/elements.tsx";
export { MarkdownTree } from "./markdown/markdown-tree.tsx";
export { MarkdownContent, type MarkdownContentProps } from "./markdown-content.tsx";
export { ScriptFrame } from "./script-frame.tsx";
export { extensionOf, fileIconForName } from "./text/file-icon.ts";
export { audioBlocksIn, plainMessageText } from "./text/message-layout.ts";
export { redactSensitiveText } from "./text/redact.ts";
export { extractToolFilePath, extractToolFilePaths } from "./text/tool-paths.ts";
