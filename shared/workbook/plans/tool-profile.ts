import { z } from "zod";

/** What one request of an agent may do: writing takes "edit", moving the person's selection "navigation". */
export const xlsxToolProfileSchema = z.enum(["read_only", "edit", "navigation"]);
export type XlsxToolProfile = z.infer<typeof xlsxToolProfileSchema>;
