/** Folders of this computer, for a person who picks one where no desktop does that. */
import { z } from "zod";
import { PathSchema } from "./files.ts";

const FolderSchema = z.object({ name: z.string(), path: z.string() });
export type Folder = z.infer<typeof FolderSchema>;

export const FolderListingSchema = z.object({
  current: z.string(),
  homePath: z.string(),
  /** Only where a computer has several. */
  drives: z.array(z.string()).optional(),
  /** By name. Hidden ones are left out. */
  entries: z.array(FolderSchema),
});
export type FolderListing = z.infer<typeof FolderListingSchema>;

/** Without a path it is the person's home folder. */
export const FolderQuerySchema = z.object({ path: PathSchema.optional() });
