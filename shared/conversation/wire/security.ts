/** What agents may do without asking, what of them is thrown away, and what leaves the machine. */
import { z } from "zod";

/** While one is on, agents are refused what it names, without a question. */
const SecurityPolicySchema = z.object({
  id: z.string(),
  name: z.string(),
  description: z.string(),
  enabled: z.boolean(),
});
export type SecurityPolicy = z.infer<typeof SecurityPolicySchema>;

const ApprovalSwitchesSchema = z.object({
  /** The person is asked. Else agents do whatever no policy forbids. */
  approvalBarEnabled: z.boolean(),
  /** Agents change what lies in a conversation's folder without asking. */
  workspaceRwEnabled: z.boolean(),
});
export type ApprovalSwitches = z.infer<typeof ApprovalSwitchesSchema>;

export const ApprovalSettingsSchema = ApprovalSwitchesSchema.extend({ policies: z.array(SecurityPolicySchema) });
export type ApprovalSettings = z.infer<typeof ApprovalSettingsSchema>;
export const ApprovalChangeSchema = ApprovalSwitchesSchema.partial();

export const AutoCleanupSchema = z.object({ autoCleanupEnabled: z.boolean(), retentionDays: z.number() });

export const CLEANUPS_PER_PAGE = 10;

/** A conversation that was deleted for good after its time in the trash. */
export const CleanupRecordSchema = z.object({
  id: z.string(),
  title: z.string(),
  deletedAt: z.number(),
  cleanedAt: z.number(),
});
export type CleanupRecord = z.infer<typeof CleanupRecordSchema>;

/** Whether what agents make is marked as made by them. */
export const WatermarkSchema = z.object({ waterMarkSwitch: z.boolean() });

export const ConsentSchema = z.object({ enabled: z.boolean() });

/** How far agents learn from what the person thinks of their answers. */
export const SELF_EVOLUTIONS = ["off", "thread", "everywhere"] as const;
export type SelfEvolution = (typeof SELF_EVOLUTIONS)[number];
export const SelfEvolutionSchema = z.object({ selfEvolution: z.enum(SELF_EVOLUTIONS) });
