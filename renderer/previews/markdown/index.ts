export { MarkdownPreview } from "./markdown-preview.tsx";
