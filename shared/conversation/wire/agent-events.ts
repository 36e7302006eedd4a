/** The events of a turn. The first is a `system_info` that names the model, and the last is always `done`. */
import { z } from "zod";
import { DeliverySchema } from "./files.ts";
import { ErrorFallbackSchema, MessageMetadataSchema, NoticeSchema, TaskSchema } from "./messages.ts";
import { OutlineSchema } from "./outlines.ts";
import { SiteDeliverySchema } from "./sites.ts";
import {
  MemberEventSchema,
  TeamMemberStatusSchema,
  TeamMessageSchema,
  TeamPanoramaSnapshotSchema,
  TeamProfileSchema,
} from "./teams.ts";

const AgentEventHeadSchema = z.object({
  threadId: z.string(),
  agentId: z.string(),
  invocationId: z.string(),
  messageId: z.string(),
  /** The event's number within the message, from 1 and without gaps. */
  seq: z.number(),
  /** Events of different types never have the same time, since the page sorts them by it. */
  timestamp: z.number(),
});

const toolFields = { toolCallId: z.string(), toolName: z.string(), detail: z.string() };

const AgentEventBodySchema = z.discriminatedUnion("type", [
  z.object({ type: z.literal("text"), content: z.string() }),
  z.object({ type: z.literal("thinking"), content: z.string() }),
  /**
   * `title` is the name that people see for a connector's tool, and `document` the file that an editor's tool works on.
   */
  z.object({
    type: z.literal("tool_use"),
    ...toolFields,
    title: z.string().optional(),
    document: z.string().optional(),
  }),
  z.object({ type: z.literal("tool_result"), ...toolFields }),
  z.object({
    type: z.literal("task_boundary"),
    taskPhase: z.enum(["start", "complete"]),
    taskContext: z.object({
      id: z.string(),
      title: z.string().optional(),
      index: z.number().optional(),
      total: z.number().optional(),
    }),
  }),
  z.object({ type: z.literal("task_list"), tasks: z.array(TaskSchema) }),
  z.object({ type: z.literal("outline"), outline: OutlineSchema }),
  z.object({
    type: z.literal("system_info"),
    notice: NoticeSchema.optional(),
    metadata: MessageMetadataSchema.optional(),
  }),
  DeliverySchema.extend({ type: z.literal("send_file_ready") }),
  z.object({ type: z.literal("site_ready"), site: SiteDeliverySchema }),
  /** The model has now received the follow-up with this id. */
  z.object({ type: z.literal("follow_up"), inputId: z.string() }),
  /** Begins the run of a team, whose id is the invocation's. The next four events belong to the run. */
  z.object({ type: z.literal("team_ready"), teamProfile: TeamProfileSchema }),
  z.object({ type: z.literal("team_member"), memberName: z.string(), status: TeamMemberStatusSchema }),
  z.object({ type: z.literal("team_event"), event: MemberEventSchema.omit({ timestamp: true }) }),
  z.object({ type: z.literal("team_message"), message: TeamMessageSchema.omit({ timestamp: true }) }),
  z.object({ type: z.literal("team_panorama"), snapshot: TeamPanoramaSnapshotSchema }),
  z.object({ type: z.literal("error"), error: ErrorFallbackSchema }),
  z.object({ type: z.literal("done"), outcome: z.enum(["completed", "failed", "stopped", "interrupted"]) }),
]);
export type AgentEventBody = z.infer<typeof AgentEventBodySchema>;

export const AgentEventSchema = AgentEventHeadSchema.and(AgentEventBodySchema);
export type AgentEvent = z.infer<typeof AgentEventSchema>;
export type AgentEventOf<Type extends AgentEvent["type"]> = Extract<AgentEvent, { type: Type }>;
export type TurnOutcome = AgentEventOf<"done">["outcome"];
