export { MediaPreview } from "./media-preview.tsx";
