/** The cloud account, and what the cloud remembers about the person. */
import { z } from "zod";

export const DeregistrationSchema = z.object({ success: z.boolean(), message: z.string().optional() });

export const MemoryStatusSchema = z.object({
  status: z.enum(["idle", "updating", "failed"]),
  /** Whether agents learn about the person from conversations. */
  memory_extraction_enabled: z.boolean(),
  /** Whether the memories are tidied up now and then. */
  memory_governance_enabled: z.boolean(),
  updated_at: z.string().nullish(),
  governance_update_at: z.string().nullish(),
});
export type MemoryStatus = z.infer<typeof MemoryStatusSchema>;

export const MemoryChangeSchema = MemoryStatusSchema.pick({
  memory_extraction_enabled: true,
  memory_governance_enabled: true,
}).partial();

export const MemoryEntrySchema = z.object({ id: z.string(), text: z.string(), updated_at: z.string().optional() });
export type MemoryEntry = z.infer<typeof MemoryEntrySchema>;
