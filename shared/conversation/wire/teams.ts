/**
 * Teams of experts. A team answers like a single agent: the reply of its leader holds the run with the work of each
 * member.
 */
import { z } from "zod";
import { ExpertDraftSchema } from "./agents.ts";

/** The breed of agents that represent a team. Their id is that of the team. */
export const TEAM_BREED_ID = "agentteam";
export const TEAM_MIN_MEMBERS = 2;
export const TEAM_MAX_MEMBERS = 8;

const TeamMemberRefSchema = z.object({
  expertId: z.string().min(1),
  /** `expertId` is the id of a team. Only scenarios have such members. */
  kind: z.literal("team").optional(),
  /** The member's role in the team, which replaces its usual one. */
  duty: z.string().optional(),
});
export type TeamMemberRef = z.infer<typeof TeamMemberRefSchema>;

export const TeamRecordSchema = z.object({
  teamId: z.string().min(1),
  teamName: z.string(),
  displayName: z.string(),
  avatar: z.string().optional(),
  description: z.string().optional(),
  /** An example of a request for the team. */
  summonPrompt: z.string().optional(),
  requiredConnectors: z.array(z.string()).optional(),
  /** "preset" teams come with the program. */
  creationSource: z.enum(["preset", "user"]),
  /** The members, the leader first. */
  members: z.array(TeamMemberRefSchema),
  tags: z.array(z.object({ id: z.string(), label: z.string() })).optional(),
});
export type TeamRecord = z.infer<typeof TeamRecordSchema>;

export const TeamDraftSchema = z.object({
  /** The name, which is also the handle by which the team is mentioned. */
  displayName: ExpertDraftSchema.shape.displayName,
  description: ExpertDraftSchema.shape.roleDescription.optional(),
  avatar: ExpertDraftSchema.shape.avatar.optional(),
  summonPrompt: z.string().trim().max(1000).optional(),
  /** The ids of the agents, the leader first. */
  members: z
    .array(z.string().min(1))
    .min(TEAM_MIN_MEMBERS)
    .max(TEAM_MAX_MEMBERS)
    .refine((ids) => new Set(ids).size === ids.length),
});
export type TeamDraft = z.infer<typeof TeamDraftSchema>;

/** A member with its properties at the beginning of the run. */
const TeamMemberProfileSchema = z.object({
  /** The unique name of the member within the run, for people and for the other members. */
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

/** Events with the same id belong together: the content of the later one is appended to the earlier one. */
export const MemberEventSchema = z.object({
  id: z.string().min(1),
  memberName: z.string().min(1),
  kind: z.enum(MEMBER_EVENT_KINDS),
  timestamp: z.number(),
  title: z.string().optional(),
  content: z.string().optional(),
  toolName: z.string().optional(),
  toolCallId: z.string().optional(),
  /** The task that the member was working on. */
  taskId: z.string().optional(),
  from: z.string().optional(),
  to: z.string().optional(),
  messageId: z.string().optional(),
  /** The id of the message that this event is part of, with which the person can delete it. */
  displayMessageId: z.string().optional(),
  /** The paths of files. */
  files: z.array(z.string()).optional(),
});
export type MemberEvent = z.infer<typeof MemberEventSchema>;

/** A message from one member to another or to all. */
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
  /** The ids of tasks that have to end first. */
  dependsOn: z.array(z.string()),
  events: z.array(MemberEventSchema),
  /** The name of the member that does the task. */
  assignee: z.string().optional(),
  createdAt: z.number().optional(),
  startedAt: z.number().optional(),
  completedAt: z.number().optional(),
  errorCode: z.string().optional(),
  errorMessage: z.string().optional(),
  durationMs: z.number().optional(),
});
export type PanoramaTask = z.infer<typeof PanoramaTaskSchema>;

/** The tasks of a run and their dependencies. */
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
  /** The messages of the member to others. */
  deliberationMessages: z.array(TeamMessageSchema),
});
export type PersistedMember = z.infer<typeof PersistedMemberSchema>;

/** The run as it is stored in the reply. */
export const PersistedTeamRunSchema = z.object({
  runId: z.string(),
  status: z.enum(["running", "completed", "failed", "interrupted"]),
  startedAt: z.number(),
  completedAt: z.number().optional(),
  teamName: z.string(),
  members: z.array(PersistedMemberSchema),
  panorama: TeamPanoramaSnapshotSchema.optional(),
  /** The ids of members' messages that the person has deleted. */
  deletedMessageIds: z.array(z.string()).optional(),
});
export type PersistedTeamRun = z.infer<typeof PersistedTeamRunSchema>;
