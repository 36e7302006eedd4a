/** Data that the surrounding application gives the editor. */
import { z } from "zod";

export const language = z.enum(["zh", "en", "ja", "ko", "fr", "de", "es", "th", "id", "ru", "ar"]);
export const theme = z.enum(["light", "warm", "dark", "system"]);

// biome-ignore format: by menu
export const menuCommand = z.enum([
  "open", "save", "save-as", "export-pdf", "export-images", "print",
  "zoom-in", "zoom-out", "zoom-reset",
  "undo", "redo", "cut", "copy", "paste",
]);

export type Language = z.infer<typeof language>;
export type Theme = z.infer<typeof theme>;
export type MenuCommand = z.infer<typeof menuCommand>;
