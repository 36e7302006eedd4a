/** Folders of this computer, for a person who picks one when there is no desktop to show a dialog. */
import { z } from "zod";
import { PathSchema } from "./files.ts";

const FolderSchema = z.object({ name: z.string(), path: z.string() });
export type Folder = z.infer<typeof FolderSchema>;

export const FolderListingSchema = z.object({
  current: z.string(),
  homePath: z.string(),
  /** The drives, if the computer has several. */
  drives: z.array(z.string()).optional(),
  /** The folders by name, without hidden ones. */
  entries: z.array(FolderSchema),
});
export type FolderListing = z.infer<typeof FolderListingSchema>;

/** The person's home folder if there is no path. */
export const FolderQuerySchema = z.object({ path: PathSchema.optional() });
