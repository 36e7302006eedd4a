/** The person's own folders in which conversations may work. A folder can only be added by picking it. */
import { z } from "zod";
import { PathSchema } from "./files.ts";

export const WorkspaceSchema = z.object({
  id: z.string(),
  name: z.string(),
  path: PathSchema,
});
export type Workspace = z.infer<typeof WorkspaceSchema>;
