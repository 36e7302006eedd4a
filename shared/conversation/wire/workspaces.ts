/** Folders of the person's own, in which conversations may work. One is added only when the person picks it. */
import { z } from "zod";
import { PathSchema } from "./files.ts";

export const WorkspaceSchema = z.object({
  id: z.string(),
  name: z.string(),
  path: PathSchema,
});
export type Workspace = z.infer<typeof WorkspaceSchema>;
