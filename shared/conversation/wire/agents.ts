/** The built-in agents, and the experts that the person has made. */
import { z } from "zod";
import { QUORVEL_CONFIGS } from "../agents/built-in.ts";
import { MCP_CONNECTOR_LIMITS } from "../connectors/limits.ts";
import { SKILL_NAME_MAX_LENGTH } from "../skills/names.ts";
import type { ModelConflict } from "./failures.ts";
import { UPLOAD_PREFIX } from "./files.ts";
import { findModel, type ModelConfig } from "./models.ts";

export const EXPERT_NAME_MAX_LENGTH = 64;
export const EXPERT_DESCRIPTION_MAX_LENGTH = 1000;
export const EXPERT_PERSONA_MAX_LENGTH = 8000;
export const EXPERT_MAX_SKILLS = 10;
export const EXPERT_MAX_CONNECTORS = 10;

export const EXPERT_CATEGORIES = [
  "office",
  "writing",
  "data",
  "marketing",
  "finance",
  "people",
  "legal",
  "engineering",
  "learning",
] as const;
export type ExpertCategory = (typeof EXPERT_CATEGORIES)[number];

const texts = z.array(z.string());
const limit = z.int().positive();

/** Limits for the part of a conversation that is sent to the model. */
const ContextBudgetSchema = z.object({
  /** The limit for a whole request. */
  maxPromptTokens: limit,
  /** The limit for the earlier messages. */
  maxContextTokens: limit,
  maxMessages: limit,
  /** The limit for each message, in characters. */
  maxContentLengthPerMsg: limit,
});
export type ContextBudget = z.infer<typeof ContextBudgetSchema>;

export const AgentRecordSchema = z.object({
  id: z.string().min(1),
  displayName: z.string(),
  nickname: z.string().optional(),
  /** The address of a picture, or a short text that is shown instead. */
  avatar: z.string(),
  color: z.object({ primary: z.string(), secondary: z.string() }),
  mentionPatterns: texts,
  /** The category of an expert. */
  breedId: z.string().optional(),
  /** The members of a team, its leader first. */
  memberIds: texts.optional(),
  roleDescription: z.string(),
  personality: z.string(),
  /** "seed" for built-in agents, and "runtime" for those that the person has made. */
  source: z.enum(["seed", "runtime"]),
  /** Whether this is an expert from the market, who can't be changed. */
  expert: z.boolean(),
  /** The id that an expert has in the market. */
  marketId: z.string().optional(),

  provider: z.string(),
  /**
   * The model that answers for the agent, with its account below. Without an account, the conversation's model answers.
   */
  defaultModel: z.string(),
  accountRef: z.string().optional(),
  contextBudget: ContextBudgetSchema.optional(),
  /** The model that looks at pictures for the agent, with its account below. */
  imageModel: z.string().optional(),
  imageAccountRef: z.string().optional(),
  imageGenModel: z.string().optional(),
  imageGenAccountRef: z.string().optional(),

  strengths: texts.optional(),
  /** The names of skills that the agent always uses. */
  skills: texts.optional(),
  /** The names of connectors without which the agent can't work. */
  requiredConnectors: texts.optional(),
  teamStrengths: z.string().optional(),
  caution: z.string().optional(),
  creationSource: z.string().optional(),
});
export type AgentRecord = z.infer<typeof AgentRecordSchema>;

/** The agent's own model. Built-in agents have none, whatever their `defaultModel` is. */
export function modelOfAgent<Model extends Pick<ModelConfig, "name" | "accountRef">>(
  models: readonly Model[],
  { accountRef, defaultModel }: AgentRecord,
): Model | undefined {
  return accountRef === undefined ? undefined : findModel(models, defaultModel, accountRef);
}

/** The agents that answer with this model. A refusal to replace the model names them. */
export function agentsUsing(
  agents: readonly AgentRecord[],
  { name: model, accountRef }: Pick<ModelConfig, "name" | "accountRef">,
): ModelConflict[] {
  return agents
    .filter(
      (agent) =>
        (agent.defaultModel === model && agent.accountRef === accountRef) ||
        (agent.imageModel === model && agent.imageAccountRef === accountRef),
    )
    .map(({ displayName: agentName }) => ({ model, agentName }));
}

/** What remains of a deleted expert or team, for the messages that it wrote. */
export const AgentFaceSchema = AgentRecordSchema.pick({
  id: true,
  displayName: true,
  avatar: true,
  color: true,
  memberIds: true,
});
export type AgentFace = z.infer<typeof AgentFaceSchema>;

/** An avatar is a picture of the page, the person or the market, an emoji, or one or two letters. */
function isAvatar(avatar: string): boolean {
  return (
    [UPLOAD_PREFIX, "/avatars/", "https://"].some((start) => avatar.startsWith(start)) || /^[^/]{0,8}$/.test(avatar)
  );
}

/** The fields of an expert that the person can edit. Of a built-in agent, only the first three can be changed. */
export const ExpertDraftSchema = z.object({
  /** The name, which is also the handle by which the expert is mentioned. */
  displayName: z
    .string()
    .trim()
    .min(1)
    .max(EXPERT_NAME_MAX_LENGTH)
    .regex(/^[^@＠\p{Cc}]+$/u),
  roleDescription: z.string().trim().max(EXPERT_DESCRIPTION_MAX_LENGTH),
  avatar: z.string().trim().max(500).refine(isAvatar),
  breedId: z.enum(EXPERT_CATEGORIES),
  personality: z.string().trim().max(EXPERT_PERSONA_MAX_LENGTH),
  /** The expert's own model, with its account below. If both are empty, the conversation's model answers. */
  defaultModel: z.string().max(200),
  accountRef: z.string().max(200),
  /** The model that looks at pictures, with its account below. If both are empty, the expert's own model does. */
  imageModel: z.string().max(200),
  imageAccountRef: z.string().max(200),
  contextBudget: ContextBudgetSchema.nullable(),
  /** The names of skills that the expert always uses. */
  skills: z.array(z.string().max(SKILL_NAME_MAX_LENGTH)).max(EXPERT_MAX_SKILLS),
  /** The names of connectors without which the expert can't work. */
  requiredConnectors: z.array(z.string().max(MCP_CONNECTOR_LIMITS.nameMaxLength)).max(EXPERT_MAX_CONNECTORS),
});
export type ExpertDraft = z.infer<typeof ExpertDraftSchema>;

/** A new expert. The additional fields are those of an expert that was taken from the market. */
export const NewExpertSchema = ExpertDraftSchema.extend({
  nickname: z.string().trim().max(EXPERT_NAME_MAX_LENGTH),
  marketId: z.string().min(1).max(200),
})
  .partial()
  .required({ displayName: true });
export type NewExpert = z.infer<typeof NewExpertSchema>;

export function seedAgentRecords(): AgentRecord[] {
  return Object.values(QUORVEL_CONFIGS).map(({ name: _, mcpSupport: __, breedId: ___, ...config }) => ({
    ...config,
    source: "seed",
    expert: false,
  }));
}
