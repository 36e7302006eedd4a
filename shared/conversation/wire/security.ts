/** What agents may do without asking, what is deleted automatically, and what is sent to others. */
import { z } from "zod";

/** While a policy is enabled, agents are refused what it forbids, without asking the person. */
const SecurityPolicySchema = z.object({
  id: z.string(),
  name: z.string(),
  description: z.string(),
  enabled: z.boolean(),
});
export type SecurityPolicy = z.infer<typeof SecurityPolicySchema>;

const ApprovalSwitchesSchema = z.object({
  /** Whether the person is asked. Otherwise agents do anything that no policy forbids. */
  approvalBarEnabled: z.boolean(),
  /** Whether agents change files in a conversation's folder without asking. */
  workspaceRwEnabled: z.boolean(),
});
export type ApprovalSwitches = z.infer<typeof ApprovalSwitchesSchema>;

export const ApprovalSettingsSchema = ApprovalSwitchesSchema.extend({ policies: z.array(SecurityPolicySchema) });
export type ApprovalSettings = z.infer<typeof ApprovalSettingsSchema>;
export const ApprovalChangeSchema = ApprovalSwitchesSchema.partial();

export const AutoCleanupSchema = z.object({ autoCleanupEnabled: z.boolean(), retentionDays: z.number() });

export const CLEANUPS_PER_PAGE = 10;

/** A conversation that was deleted after its time in the trash. */
export const CleanupRecordSchema = z.object({
  id: z.string(),
  title: z.string(),
  deletedAt: z.number(),
  cleanedAt: z.number(),
});
export type CleanupRecord = z.infer<typeof CleanupRecordSchema>;

/** Whether the products of agents are marked as made by AI. */
export const WatermarkSchema = z.object({ waterMarkSwitch: z.boolean() });

export const ConsentSchema = z.object({ enabled: z.boolean() });

/** How far agents learn from the person's feedback. */
export const SELF_EVOLUTIONS = ["off", "thread", "everywhere"] as const;
export type SelfEvolution = (typeof SELF_EVOLUTIONS)[number];
export const SelfEvolutionSchema = z.object({ selfEvolution: z.enum(SELF_EVOLUTIONS) });
