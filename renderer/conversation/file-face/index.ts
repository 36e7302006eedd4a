/** How files are shown to people: by icon and name, and with their kind and size in words. */
export { FileFace } from "./file-face.tsx";
export {
  type FileKind,
  fileIconOf,
  fileKindName,
  fileKindOf,
  fileTitle,
  formatFileKindLabel,
} from "./file-kinds.ts";
