/** Teams of experts. A team answers as one agent does: its leader's reply carries the run, with what each member did. */
import { z } from "zod";
import { ExpertDraftSchema } from "./agents.ts";

/** The breed of the agents that stand for a team. The team's id is the agent's. */
export const TEAM_BREED_ID = "agentteam";
export const TEAM_MIN_MEMBERS = 2;
export const TEAM_MAX_MEMBERS = 8;

const TeamMemberRefSchema = z.object({
  expertId: z.string().min(1),
  /** `expertId` names a team. Only scenarios have such members. */
  kind: z.literal("team").optional(),
  /** Its part in the team, in place of what it does elsewhere. */
  duty: z.string().optional(),
});
export type TeamMemberRef = z.infer<typeof TeamMemberRefSchema>;

export const TeamRecordSchema = z.object({
  teamId: z.string().min(1),
  teamName: z.string(),
  displayName: z.string(),
  avatar: z.string().optional(),
  description: z.string().optional(),
  /** An example of what to ask it. */
  summonPrompt: z.string().optional(),
  requiredConnectors: z.array(z.string()).optional(),
  /** "preset" comes with the program. */
  creationSource: z.enum(["preset", "user"]),
  /** The first leads. */
  members: z.array(TeamMemberRefSchema),
  tags: z.array(z.object({ id: z.string(), label: z.string() })).optional(),
});
export type TeamRecord = z.infer<typeof TeamRecordSchema>;

export const TeamDraftSchema = z.object({
  /** It is also the handle by which the team is mentioned. */
  displayName: ExpertDraftSchema.shape.displayName,
  description: ExpertDraftSchema.shape.roleDescription.optional(),
  avatar: ExpertDraftSchema.shape.avatar.optional(),
  summonPrompt: z.string().trim().max(1000).optional(),
  /** The ids of agents. The first leads. */
  members: z
    .array(z.string().min(1))
    .min(TEAM_MIN_MEMBERS)
    .max(TEAM_MAX_MEMBERS)
    .refine((ids) => new Set(ids).size === ids.length),
});
export type TeamDraft = z.infer<typeof TeamDraftSchema>;

/** A member as it was when the run began. */
const TeamMemberProfileSchema = z.object({
  /** Names it within the run, for people and for the other members. */
  memberName: z.string().min(1),
  expertId: z.string(),
  displayName: z.string(),
  avatar: z.string(),
  personality: z.string(),
  isLeader: z.boolean(),
});
export type TeamMemberProfile = z.infer<typeof TeamMemberProfileSchema>;

export const TeamProfileSchema = z.object({
  teamId: z.string(),
  teamName: z.string(),
  members: z.array(TeamMemberProfileSchema),
});
export type TeamProfile = z.infer<typeof TeamProfileSchema>;

const MEMBER_EVENT_KINDS = [
  "message",
  "tool_call",
  "tool_result",
  "tool_update",
  "file",
  "text",
  "final",
  "reasoning",
  "thinking",
] as const;

/** Events with one id are one: the later one's content goes behind the earlier one's. */
export const MemberEventSchema = z.object({
  id: z.string().min(1),
  memberName: z.string().min(1),
  kind: z.enum(MEMBER_EVENT_KINDS),
  timestamp: z.number(),
  title: z.string().optional(),
  content: z.string().optional(),
  toolName: z.string().optional(),
  toolCallId: z.string().optional(),
  /** What the member was working on. */
  taskId: z.string().optional(),
  from: z.string().optional(),
  to: z.string().optional(),
  messageId: z.string().optional(),
  /** Names the shown message that this event is a piece of, so that the person can delete it. */
  displayMessageId: z.string().optional(),
  /** Paths. */
  files: z.array(z.string()).optional(),
});
export type MemberEvent = z.infer<typeof MemberEventSchema>;

/** What one member says to another, or to all. */
export const TeamMessageSchema = z.object({
  id: z.string().min(1),
  memberName: z.string().min(1),
  kind: z.enum(["p2p", "broadcast"]),
  content: z.string(),
  timestamp: z.number(),
  from: z.string().optional(),
  to: z.string().optional(),
  messageId: z.string().optional(),
});
export type TeamMessage = z.infer<typeof TeamMessageSchema>;

const TEAM_TASK_STATUSES = [
  "pending",
  "planning",
  "blocked",
  "in_progress",
  "in_review",
  "completed",
  "failed",
  "cancelled",
] as const;
export type TeamTaskStatus = (typeof TEAM_TASK_STATUSES)[number];

const PanoramaTaskSchema = z.object({
  taskId: z.string().min(1),
  title: z.string(),
  status: z.enum(TEAM_TASK_STATUSES),
  failed: z.boolean(),
  /** The tasks that must have ended before. */
  dependsOn: z.array(z.string()),
  events: z.array(MemberEventSchema),
  /** A member's name. */
  assignee: z.string().optional(),
  createdAt: z.number().optional(),
  startedAt: z.number().optional(),
  completedAt: z.number().optional(),
  errorCode: z.string().optional(),
  errorMessage: z.string().optional(),
  durationMs: z.number().optional(),
});
export type PanoramaTask = z.infer<typeof PanoramaTaskSchema>;

/** A run's tasks and how they hang together. */
export const TeamPanoramaSnapshotSchema = z.object({
  threadId: z.string(),
  runId: z.string().nullable(),
  dependenciesReady: z.boolean().optional(),
  cards: z.array(z.unknown()),
  tasks: z.array(PanoramaTaskSchema),
  edges: z.array(z.object({ from: z.string(), to: z.string() })),
});
export type TeamPanoramaSnapshot = z.infer<typeof TeamPanoramaSnapshotSchema>;

export const TeamMemberStatusSchema = z.enum(["ready", "working", "idle", "failed"]);
export type TeamMemberStatus = z.infer<typeof TeamMemberStatusSchema>;

const PersistedMemberSchema = z.object({
  memberName: z.string(),
  status: TeamMemberStatusSchema,
  lastUpdatedAt: z.number(),
  executionEvents: z.array(MemberEventSchema),
  /** What it has said to others. */
  deliberationMessages: z.array(TeamMessageSchema),
});
export type PersistedMember = z.infer<typeof PersistedMemberSchema>;

/** As the reply that carries it keeps it. */
export const PersistedTeamRunSchema = z.object({
  runId: z.string(),
  status: z.enum(["running", "completed", "failed", "interrupted"]),
  startedAt: z.number(),
  completedAt: z.number().optional(),
  teamName: z.string(),
  members: z.array(PersistedMemberSchema),
  panorama: TeamPanoramaSnapshotSchema.optional(),
  /** What the person has deleted of what members wrote. */
  deletedMessageIds: z.array(z.string()).optional(),
});
export type PersistedTeamRun = z.infer<typeof PersistedTeamRunSchema>;
