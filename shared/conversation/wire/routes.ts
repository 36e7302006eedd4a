/**
 * Every route of the backend's API. Each needs the session, unless its `access` says otherwise. Only the backend holds what
 * comes and goes against the records: pages are built without those.
 */
import { z } from "zod";
import { AgentFaceSchema, AgentRecordSchema, ExpertDraftSchema, NewExpertSchema } from "./agents.ts";
import { CLOUD_ROUTES } from "./cloud-routes.ts";
import {
  CatalogueEntrySchema,
  ConnectorToolSchema,
  McpConnectorInputSchema,
  McpConnectorPatchSchema,
  McpConnectorSchema,
} from "./connectors.ts";
import { ExcelAddinProvisionSchema, ExcelAddinStatusSchema } from "./excel-addin.ts";
import { FeedbackEntrySchema, FeedbackRequestSchema } from "./feedback.ts";
import { AttachmentSchema, LocalFileSchema, LocalFilesSchema, PathSchema, ProjectEntrySchema } from "./files.ts";
import { FolderListingSchema, FolderQuerySchema } from "./folders.ts";
import { FollowUpSchema } from "./follow-ups.ts";
import { InspirationQuerySchema, InspirationTemplateSchema } from "./inspiration.ts";
import {
  AskUserQuestionRecordSchema,
  AuthorizationAnswerSchema,
  AuthorizationRequestSchema,
  GrantSchema,
  QuestionAnswerSchema,
  QuestionRequestSchema,
} from "./interactions.ts";
import { ChatMessageSchema } from "./messages.ts";
import {
  DuplicateAnswerSchema,
  DuplicateQuerySchema,
  LentModelSchema,
  LentRequestSchema,
  ModelChangeSchema,
  ModelConfigSchema,
  ModelImportSchema,
  ModelTestResultSchema,
  ModelTestSchema,
} from "./models.ts";
import { ProxyChangeSchema, ProxyConfigSchema, WebFileRequestSchema, WebFileSchema } from "./network.ts";
import { CopyAnswerSchema, CopyRequestIdSchema, SaveConfirmationSchema } from "./office.ts";
import { PolishRequestSchema } from "./polish.ts";
import { Done, type Route } from "./route.ts";
import { ScheduleRunSchema, ScheduleSettingsSchema, ScheduleTaskRecordSchema } from "./schedules.ts";
import {
  ApprovalChangeSchema,
  ApprovalSettingsSchema,
  AutoCleanupSchema,
  CleanupRecordSchema,
  SelfEvolutionSchema,
  WatermarkSchema,
} from "./security.ts";
import {
  DistributionPolicySchema,
  LOGIN_CODE_ROUTE,
  LoginAnswerSchema,
  LoginCallbackSchema,
  LoginStateSchema,
} from "./session.ts";
import { SiteNameSchema, SitePlaceSchema, SiteSchema } from "./sites.ts";
import { SkillDetailSchema, SkillQuerySchema, SkillSchema } from "./skills.ts";
import { SlideTemplateSchema } from "./slide-templates.ts";
import { SpeechRequestSchema } from "./speech.ts";
import { TeamDraftSchema, TeamRecordSchema } from "./teams.ts";
import {
  CoWritingThreadSchema,
  NewThreadSchema,
  QueueStateSchema,
  SendAnswerSchema,
  SendSchema,
  ThreadChangeSchema,
  ThreadSchema,
} from "./threads.ts";
import { VersionSchema } from "./updates.ts";
import { SearchEnginesSchema, SearchKeySchema } from "./web-search.ts";
import { WorkspaceSchema } from "./workspaces.ts";

/** The field of a form that holds, as JSON, whatever is no file. */
export const FORM_METADATA = "metadata";
/** Ends the name of a field that holds several files, or might. */
export const FORM_LIST_MARK = "[]";

const batchOf = <Shape extends z.ZodRawShape>(content: Shape) =>
  z.object({
    results: z.array(
      z.discriminatedUnion("ok", [
        z.object({ ok: z.literal(true), path: z.string(), ...content }),
        z.object({ ok: z.literal(false), path: z.string() }),
      ]),
    ),
  });
const Models = z.object({ models: z.array(ModelConfigSchema) });
const GenerativeUi = z.object({ enabled: z.boolean() });
const PinnedAgents = z.object({ ids: z.array(z.string()) });

/** Those that the local backend answers by itself. */
export const LOCAL_ROUTES = {
  loginState: { method: "GET", path: "/api/islogin", access: "public", answer: LoginStateSchema },
  loginCode: LOGIN_CODE_ROUTE,
  loginCallback: {
    method: "POST",
    path: "/api/login/callback",
    access: "public",
    body: LoginCallbackSchema,
    answer: LoginAnswerSchema,
  },
  logout: { method: "POST", path: "/api/logout", answer: z.object({ logoutUrl: z.string().optional() }) },
  distributionPolicy: {
    method: "GET",
    path: "/api/distribution-policy",
    access: "public",
    answer: DistributionPolicySchema,
  },
  /** A ZIP with the program's latest logs and what the desktop has to say, for whoever helps the person. */
  collectDiagnostics: {
    method: "POST",
    path: "/api/diagnostics",
    form: "files",
    body: z.object({ systemInfo: z.json().optional(), screenshot: z.file().optional() }),
    answer: z.custom<Response>(),
  },
  /** The empty document in which the page shows foreign HTML. It asks its parent for that, and reaches nobody else. */
  scriptFrame: {
    method: "GET",
    path: "/api/script-frame",
    access: "public",
    answer: z.custom<Response>(),
  },
  version: { method: "GET", path: "/api/lastversion", answer: VersionSchema },
  agents: {
    method: "GET",
    path: "/api/agents",
    answer: z.object({
      /** The built-in ones first, then the person's experts, the oldest first. */
      agents: z.array(AgentRecordSchema),
      /** Deleted experts, whose messages are still there. */
      formerAgents: z.array(AgentFaceSchema),
      teamEnabled: z.boolean(),
    }),
  },
  /** Those that the person wants to see first. */
  pinnedAgents: { method: "GET", path: "/api/pinned-agents", answer: PinnedAgents },
  setPinnedAgents: { method: "PUT", path: "/api/pinned-agents", body: PinnedAgents, answer: Done },
  createExpert: {
    method: "POST",
    path: "/api/agents",
    body: NewExpertSchema,
    answer: AgentRecordSchema,
  },
  changeAgent: {
    method: "PATCH",
    path: "/api/agents/:id",
    body: ExpertDraftSchema.partial(),
    answer: AgentRecordSchema,
  },
  /** An expert or a team. Threads keep what it wrote. Built-in ones stay. */
  deleteAgent: { method: "DELETE", path: "/api/agents/:id", answer: Done },
  /** Those that come with the program first. Each is among the agents too, under its team's id. */
  teams: { method: "GET", path: "/api/teams", answer: z.object({ teams: z.array(TeamRecordSchema) }) },
  createTeam: { method: "POST", path: "/api/teams", body: TeamDraftSchema, answer: TeamRecordSchema },
  /** Something that a member wrote. `id` is that of the team's reply, which keeps the rest. */
  deleteTeamMessage: {
    method: "DELETE",
    path: "/api/messages/:id",
    body: z.object({
      userId: z.string().optional(),
      mode: z.literal("soft"),
      target: z.object({ kind: z.literal("team-display-message"), messageId: z.string().min(1) }),
    }),
    answer: Done,
  },

  inspirationTemplates: {
    method: "GET",
    path: "/api/inspiration/templates",
    query: InspirationQuerySchema,
    answer: z.object({
      data: z.object({ templates: z.array(InspirationTemplateSchema), total: z.int() }),
    }),
  },

  /** The person's own first. */
  skills: { method: "GET", path: "/api/skills", answer: z.object({ skills: z.array(SkillSchema) }) },
  skillDetail: { method: "GET", path: "/api/skills/detail", query: SkillQuerySchema, answer: SkillDetailSchema },
  /** One of the files that its detail names. A picture comes as a data address. */
  skillFile: {
    method: "GET",
    path: "/api/skills/file",
    query: SkillQuerySchema.extend({ path: PathSchema }),
    answer: z.object({ content: z.string(), isPicture: z.boolean() }),
  },
  /** The files go by their paths. Another skill of that name is replaced only with `replace`. */
  installSkill: {
    method: "POST",
    path: "/api/skills",
    form: true,
    /** `skipScan`: the person has agreed after SKILL_SCAN_FAILED, which only a backend answers that has skills checked. */
    query: SkillQuerySchema.extend({
      replace: z.literal("true").optional(),
      skipScan: z.literal("true").optional(),
    }),
    body: z.record(z.string(), z.file()),
    answer: SkillSchema,
  },
  enableSkill: {
    method: "POST",
    path: "/api/skills/enable",
    body: SkillQuerySchema.extend({ enabled: z.boolean() }),
    answer: SkillSchema,
  },
  /** Built-in ones stay. */
  deleteSkill: { method: "DELETE", path: "/api/skills", query: SkillQuerySchema, answer: Done },

  excelAddinStatus: {
    method: "GET",
    path: "/api/office-addin/excel/status",
    access: "desktop",
    answer: ExcelAddinStatusSchema,
  },
  provisionExcelAddin: {
    method: "POST",
    path: "/api/office-addin/excel/provision",
    access: "desktop",
    body: ExcelAddinProvisionSchema,
    answer: ExcelAddinStatusSchema,
  },
  syncExcelAddinManifest: {
    method: "POST",
    path: "/api/office-addin/excel/manifest-sync",
    access: "desktop",
    answer: ExcelAddinStatusSchema,
  },
  removeExcelAddin: {
    method: "POST",
    path: "/api/office-addin/excel/remove",
    access: "desktop",
    answer: ExcelAddinStatusSchema,
  },

  /** The last used first. */
  workspaces: {
    method: "GET",
    path: "/api/workspaces",
    answer: z.object({ workspaces: z.array(WorkspaceSchema) }),
  },
  addWorkspace: {
    method: "POST",
    path: "/api/workspaces",
    access: "folderPicker",
    body: z.object({ path: PathSchema }),
    answer: WorkspaceSchema,
  },
  listFolders: {
    method: "GET",
    path: "/api/folders",
    access: "folderPicker",
    query: FolderQuerySchema,
    answer: FolderListingSchema,
  },
  /** In the system's file manager. */
  showFolder: {
    method: "POST",
    path: "/api/folders/show",
    access: "folderPicker",
    body: z.object({ path: PathSchema }),
    answer: Done,
  },

  /** The latest first, archived ones included. `search` looks in titles and messages. */
  listThreads: {
    method: "GET",
    path: "/api/threads",
    query: z.object({ deleted: z.enum(["true", "false"]).optional(), search: z.string().optional() }),
    answer: z.object({
      threads: z.array(ThreadSchema),
      /** Those in whose messages it was found, each with the words around its latest place. */
      saying: z.array(z.object({ threadId: z.string(), passage: z.string() })).optional(),
    }),
  },
  createThread: { method: "POST", path: "/api/threads", body: NewThreadSchema, answer: ThreadSchema },
  getThread: { method: "GET", path: "/api/threads/:id", answer: ThreadSchema },
  changeThread: { method: "PATCH", path: "/api/threads/:id", body: ThreadChangeSchema, answer: ThreadSchema },
  markThreadRead: { method: "POST", path: "/api/threads/:id/read", answer: ThreadSchema },
  /** Into the trash. Its turn is stopped. */
  deleteThread: { method: "DELETE", path: "/api/threads/:id", answer: ThreadSchema },
  restoreThread: { method: "POST", path: "/api/threads/:id/restore", answer: ThreadSchema },
  /** Out of the trash, for good. Files in its project folder stay. */
  purgeThread: { method: "DELETE", path: "/api/threads/:id/permanent", answer: Done },

  /** The newest page, or the one before the message with the id `before`; oldest first, the running reply included. */
  listMessages: {
    method: "GET",
    path: "/api/threads/:id/messages",
    query: z.object({
      before: z.string().optional(),
      limit: z.coerce.number<number>().int().min(1).max(200).default(50),
    }),
    answer: z.object({ messages: z.array(ChatMessageSchema), hasMore: z.boolean() }),
  },
  /** While a turn runs, the message waits in the queue. */
  sendMessage: { method: "POST", path: "/api/threads/:id/messages", body: SendSchema, answer: SendAnswerSchema },
  /** The question that this message is or answers, with all up to the next one. The model forgets them too. */
  deleteExchange: {
    method: "DELETE",
    path: "/api/threads/:id/messages/:messageId",
    answer: z.object({ messageIds: z.array(z.string()) }),
  },
  /** By the ids of the replies. */
  feedbackByThread: {
    method: "GET",
    path: "/api/feedback/by-thread/:threadId",
    answer: z.record(z.string(), FeedbackEntrySchema),
  },
  /** In place of an earlier vote on that reply. */
  submitFeedback: { method: "POST", path: "/api/feedback", body: FeedbackRequestSchema, answer: FeedbackEntrySchema },
  clearFeedback: { method: "DELETE", path: "/api/feedback/:messageId", answer: Done },
  /** The answer is a stream of `PolishEvent`s, a line each. */
  polishPrompt: {
    method: "POST",
    path: "/api/prompt-polish",
    body: PolishRequestSchema,
    answer: z.custom<Response>(),
  },
  /** Needs the feature `speech`. */
  speak: { method: "POST", path: "/api/tts/stream", body: SpeechRequestSchema, answer: z.custom<Response>() },
  stopTurn: { method: "POST", path: "/api/threads/:id/stop", answer: z.object({ stopped: z.boolean() }) },
  getQueue: { method: "GET", path: "/api/threads/:id/queue", answer: QueueStateSchema },
  continueQueue: { method: "POST", path: "/api/threads/:id/queue/next", answer: QueueStateSchema },
  clearQueue: { method: "DELETE", path: "/api/threads/:id/queue", answer: QueueStateSchema },
  removeQueued: { method: "DELETE", path: "/api/threads/:id/queue/:entryId", answer: QueueStateSchema },

  /** Its target is the running reply's `extra.stream.invocationId`. */
  sendFollowUp: {
    method: "POST",
    path: "/api/threads/:id/invocations/:invocationId/follow-ups",
    body: FollowUpSchema,
    answer: ChatMessageSchema,
  },
  /** NOT_FOUND: it never arrived. */
  getFollowUp: {
    method: "GET",
    path: "/api/threads/:id/invocations/:invocationId/follow-ups/:clientMessageId",
    answer: ChatMessageSchema,
  },

  /** The latest first. */
  schedules: {
    method: "GET",
    path: "/api/schedules",
    answer: z.object({ tasks: z.array(ScheduleTaskRecordSchema) }),
  },
  createSchedule: {
    method: "POST",
    path: "/api/schedules",
    body: ScheduleSettingsSchema,
    answer: ScheduleTaskRecordSchema,
  },
  changeSchedule: {
    method: "PATCH",
    path: "/api/schedules/:id",
    body: ScheduleSettingsSchema.partial(),
    answer: ScheduleTaskRecordSchema,
  },
  /** What its runs have written stays. */
  deleteSchedule: { method: "DELETE", path: "/api/schedules/:id", answer: Done },
  /** Now, whatever its times are. */
  runSchedule: { method: "POST", path: "/api/schedules/:id/run", answer: ScheduleTaskRecordSchema },
  /** The latest first; of one task, or of all. */
  scheduleRuns: {
    method: "GET",
    path: "/api/schedule-runs",
    query: z.object({
      taskId: z.string().optional(),
      since: z.coerce.number<number>().optional(),
      limit: z.coerce.number<number>().int().min(1).max(10_000).default(10_000),
    }),
    answer: z.object({ runs: z.array(ScheduleRunSchema) }),
  },

  /** The latest first. */
  sites: { method: "GET", path: "/api/sites", answer: z.object({ sites: z.array(SiteSchema) }) },
  changeSite: {
    method: "PATCH",
    path: "/api/sites/:id",
    body: z.object({ name: SiteNameSchema, favorite: z.boolean() }).partial(),
    answer: SiteSchema,
  },
  /** With all its revisions. What it has kept lies with the page. */
  deleteSite: { method: "DELETE", path: "/api/sites/:id", answer: Done },
  /** The newest revision unless one is named. */
  sitePreview: {
    method: "GET",
    path: "/api/sites/:id/preview",
    query: z.object({ revision: z.coerce.number<number>().int().optional() }),
    answer: SitePlaceSchema,
  },
  /** Browsers keep what they were given for one `version`. */
  siteCover: {
    method: "GET",
    path: "/api/sites/:id/cover",
    query: z.object({ version: z.string() }),
    answer: z.custom<Response>(),
  },
  /** `snapshot` is a picture of the revision `codeVersion`, as a data address. */
  siteThumbnail: {
    method: "POST",
    path: "/api/sites/:id/local-thumbnail",
    access: "desktop",
    body: z.object({ codeVersion: z.int(), snapshot: z.string().optional() }),
    answer: z.object({ ready: z.boolean() }),
  },

  /** These two of all threads, oldest first. */
  pendingAuthorizations: {
    method: "GET",
    path: "/api/authorization/pending",
    answer: z.object({ pending: z.array(AuthorizationRequestSchema) }),
  },
  pendingQuestions: {
    method: "GET",
    path: "/api/ask-user-question/pending",
    answer: z.object({ pending: z.array(QuestionRequestSchema) }),
  },
  answerAuthorization: {
    method: "POST",
    path: "/api/authorization/respond",
    body: AuthorizationAnswerSchema,
    answer: Done,
  },
  /** The latest first. */
  grants: { method: "GET", path: "/api/authorization/grants", answer: z.object({ grants: z.array(GrantSchema) }) },
  revokeGrant: { method: "DELETE", path: "/api/authorization/grants/:id", answer: Done },
  /** Without any answer, the questions are skipped. */
  answerQuestions: {
    method: "POST",
    path: "/api/ask-user-question/respond",
    body: z.object({ requestId: z.string(), answers: z.array(QuestionAnswerSchema).max(20) }),
    answer: Done,
  },
  /** The person has begun to answer, which stops the countdown for good. */
  touchQuestions: {
    method: "POST",
    path: "/api/ask-user-question/interaction",
    body: z.object({ requestId: z.string() }),
    answer: z.object({ record: AskUserQuestionRecordSchema, serverNow: z.number() }),
  },

  upload: {
    method: "POST",
    path: "/api/uploads",
    form: true,
    /** `view`: what models are shown of a large picture. */
    body: z.object({ file: z.file(), view: z.file().optional() }),
    answer: AttachmentSchema,
  },
  uploadDataUrl: {
    method: "POST",
    path: "/api/uploads/images/from-data-url",
    body: z.object({ dataUrl: z.string() }),
    answer: AttachmentSchema,
  },
  /** The nearest first, with absolute paths. Links are left out. */
  listFiles: {
    method: "GET",
    path: "/api/projects/list-files",
    query: z.object({ path: PathSchema, maxDepth: z.coerce.number<number>().int().min(1).max(32).default(8) }),
    answer: z.object({ entries: z.array(ProjectEntrySchema) }),
  },
  fileMeta: {
    method: "POST",
    path: "/api/projects/local-file-meta",
    body: LocalFileSchema,
    answer: z.object({ generatedAt: z.number(), size: z.number() }),
  },
  readText: {
    method: "POST",
    path: "/api/projects/read-local-text",
    body: LocalFileSchema,
    answer: z.object({ content: z.string() }),
  },
  readBytes: {
    method: "POST",
    path: "/api/projects/read-local-binary-preview",
    body: LocalFileSchema,
    answer: z.object({ contentBase64: z.string() }),
  },
  /** These two answer each path as it was asked. */
  readTexts: {
    method: "POST",
    path: "/api/projects/read-local-text-batch",
    body: LocalFilesSchema,
    answer: batchOf({ content: z.string() }),
  },
  readBytesBatch: {
    method: "POST",
    path: "/api/projects/read-local-binary-batch",
    body: LocalFilesSchema,
    answer: batchOf({ contentBase64: z.string() }),
  },
  /** The file itself, of any size and in ranges. Its `routePath` serves as the `src` of a picture or a player. */
  streamFile: { method: "GET", path: "/api/projects/file", query: LocalFileSchema, answer: z.custom<Response>() },
  /** A document or a folder, in the system's program for it. */
  openLocal: { method: "POST", path: "/api/projects/open-local", body: LocalFileSchema, answer: Done },

  /** `filePath` lies in the thread's project, or is an upload's address. */
  attestPptx: {
    method: "POST",
    path: "/api/projects/attest-pptx",
    body: z.object({ threadId: z.string(), filePath: PathSchema, projectPath: z.string().optional() }),
    answer: z.object({ attestation: z.string() }),
  },
  /** The same for a workbook. */
  attestXlsx: {
    method: "POST",
    path: "/api/projects/attest-xlsx",
    body: z.object({ threadId: z.string(), filePath: PathSchema, projectPath: z.string().optional() }),
    answer: z.object({ attestation: z.string() }),
  },
  /** A lapsed receipt counts as long as the file is the one that it names. */
  confirmPptxSaved: {
    method: "POST",
    path: "/api/pptx/saved",
    body: z.object({ receipt: z.string() }),
    answer: SaveConfirmationSchema,
  },

  /** These two make a thread around the copy of a presentation. The same key gets the same thread. */
  coWriteUpload: {
    method: "POST",
    path: "/api/co-writing/upload",
    form: true,
    body: z.object({ idempotencyKey: CopyRequestIdSchema, file: z.file() }),
    answer: CoWritingThreadSchema,
  },
  coWriteArtifact: {
    method: "POST",
    path: "/api/co-writing/artifact",
    form: "files",
    body: z.object({
      idempotencyKey: CopyRequestIdSchema,
      sourceThreadId: z.string(),
      sourcePath: PathSchema,
      sourceKind: z.enum(["pptx", "html"]),
      /** Of a deck that is written as HTML: a list of what the browser has drawn on each page, named after the deck. */
      pages: z.file().optional(),
    }),
    answer: CoWritingThreadSchema,
  },
  /** The thread's copy of an attached presentation or workbook. */
  copyAttachment: {
    method: "POST",
    path: "/api/co-writing/initialize-attachment",
    body: z.object({ threadId: z.string(), attachmentUrl: z.string(), idempotencyKey: CopyRequestIdSchema }),
    answer: CopyAnswerSchema,
  },
  /** Makes a missing copy again. One that is there stays as it is. */
  restoreCopy: {
    method: "POST",
    path: "/api/co-writing/restore",
    body: z.object({ threadId: z.string(), requestId: z.string(), confirmed: z.literal(true) }),
    answer: CopyAnswerSchema,
  },

  /** The latest first. */
  slideTemplates: {
    method: "GET",
    path: "/api/slide-templates",
    answer: z.object({ templates: z.array(SlideTemplateSchema) }),
  },
  /** Answers once it is made, or has failed. */
  addSlideTemplate: {
    method: "POST",
    path: "/api/slide-templates",
    form: true,
    body: z.object({ file: z.file() }),
    answer: SlideTemplateSchema,
  },
  deleteSlideTemplate: { method: "DELETE", path: "/api/slide-templates/:id", answer: Done },
  /** Its first page, for the painter of slides. */
  slideTemplateCover: { method: "GET", path: "/api/slide-templates/:id/cover", answer: z.unknown() },

  /**
   * Oldest first. Without `keysPersist` the system keeps no secrets, and keys last until the backend stops. `chosenId` is
   * the one that was chosen last, in whichever conversation.
   */
  listModels: {
    method: "GET",
    path: "/api/model-configs",
    answer: Models.extend({ keysPersist: z.boolean(), chosenId: z.string().optional() }),
  },
  /** New conversations begin with it, and it is lent to editors. */
  chooseModel: { method: "PUT", path: "/api/model-configs/:id/choice", answer: Done },
  changeModel: { method: "PATCH", path: "/api/model-configs/:id", body: ModelChangeSchema, answer: ModelConfigSchema },
  deleteModel: { method: "DELETE", path: "/api/model-configs/:id", answer: Done },
  /** Makes a real request. */
  testModel: { method: "POST", path: "/api/model-configs/test", body: ModelTestSchema, answer: ModelTestResultSchema },
  /** The model that a new conversation would have, for an editor whose panel has none. */
  lentModel: {
    method: "GET",
    path: "/api/lent-model",
    access: "desktop",
    answer: z.object({ model: LentModelSchema.optional() }),
  },
  /** Answers as the provider does. */
  askLentModel: {
    method: "POST",
    path: "/api/lent-model/:id",
    access: "desktop",
    form: "files",
    body: LentRequestSchema,
    answer: z.custom<Response>(),
  },
  findDuplicateModel: {
    method: "POST",
    path: "/api/model-configs/duplicate",
    body: DuplicateQuerySchema,
    answer: DuplicateAnswerSchema,
  },
  modelProfiles: {
    method: "GET",
    path: "/api/model-config-profiles",
    answer: z.object({ providers: z.array(z.object({ id: z.string(), displayName: z.string() })) }),
  },
  importModels: {
    method: "POST",
    path: "/api/model-config-profiles/import-models",
    body: ModelImportSchema,
    answer: Models,
  },
  /** Oldest first. */
  connectors: { method: "GET", path: "/api/mcp-connectors", answer: z.array(McpConnectorSchema) },
  connectorCatalogue: { method: "GET", path: "/api/mcp-connectors/builtin", answer: z.array(CatalogueEntrySchema) },
  /** Also gives an installed one other credentials. Each value goes by its field's name. */
  installConnector: {
    method: "POST",
    path: "/api/mcp-connectors/builtin/:catalogKey",
    body: z.object({ values: z.record(z.string(), z.string()) }),
    answer: McpConnectorSchema,
  },
  /** Those that save or connect wait a while for the connection, and answer how it stands then. */
  createConnector: {
    method: "POST",
    path: "/api/mcp-connectors",
    form: "files",
    body: McpConnectorInputSchema,
    answer: McpConnectorSchema,
  },
  changeConnector: {
    method: "PATCH",
    path: "/api/mcp-connectors/:id",
    form: "files",
    body: McpConnectorPatchSchema,
    answer: McpConnectorSchema,
  },
  deleteConnector: { method: "DELETE", path: "/api/mcp-connectors/:id", answer: Done },
  disconnectConnector: { method: "POST", path: "/api/mcp-connectors/:id/disconnect", answer: McpConnectorSchema },
  reconnectConnector: { method: "POST", path: "/api/mcp-connectors/:id/reconnect", answer: McpConnectorSchema },
  /** Answers the page on which the person agrees. Once they have, it connects by itself. */
  authorizeConnector: {
    method: "POST",
    path: "/api/mcp-connectors/:id/authorize",
    answer: z.object({ url: z.string() }),
  },
  /** `config` is the JSON that MCP clients share: {"mcpServers": {NAME: {…}}}. All of it is added, or nothing. */
  importConnectors: {
    method: "POST",
    path: "/api/mcp-connectors/import",
    body: z.object({ config: z.string() }),
    answer: z.array(McpConnectorSchema),
  },
  connectorIcon: { method: "GET", path: "/api/mcp-connectors/:id/icon", answer: z.custom<Response>() },
  connectorTools: { method: "GET", path: "/api/mcp-connectors/:id/tools", answer: z.array(ConnectorToolSchema) },
  /** Answers what the server did, as it stands. */
  debugConnectorTool: {
    method: "POST",
    path: "/api/mcp-connectors/:id/debug",
    body: z.object({ tool: z.string(), arguments: z.record(z.string(), z.json()) }),
    answer: z.object({ result: z.unknown() }),
  },
  proxyConfig: { method: "GET", path: "/api/proxy-config", answer: ProxyConfigSchema },
  saveProxyConfig: { method: "PUT", path: "/api/proxy-config", body: ProxyChangeSchema, answer: ProxyConfigSchema },
  searchEngines: { method: "GET", path: "/api/search-engines", answer: SearchEnginesSchema },
  saveSearchKey: { method: "PUT", path: "/api/search-engines", body: SearchKeySchema, answer: SearchEnginesSchema },
  /** A file that a foreign text names on the web. */
  readWebFile: { method: "POST", path: "/api/web-file", body: WebFileRequestSchema, answer: WebFileSchema },
  /** Whether agents may answer with forms. */
  generativeUi: { method: "GET", path: "/api/config/a2ui", answer: GenerativeUi },
  setGenerativeUi: { method: "POST", path: "/api/config/a2ui", body: GenerativeUi, answer: GenerativeUi },
  approvalSettings: { method: "GET", path: "/api/security/approval", answer: ApprovalSettingsSchema },
  changeApprovalSettings: {
    method: "PATCH",
    path: "/api/security/approval",
    body: ApprovalChangeSchema,
    answer: ApprovalSettingsSchema,
  },
  setSecurityPolicy: {
    method: "PUT",
    path: "/api/security/policies/:id",
    body: z.object({ enabled: z.boolean() }),
    answer: ApprovalSettingsSchema,
  },
  /** Conversations that have lain in the trash for long are deleted for good. */
  autoCleanup: { method: "GET", path: "/api/security/cleanup", answer: AutoCleanupSchema },
  setAutoCleanup: {
    method: "PUT",
    path: "/api/security/cleanup",
    body: AutoCleanupSchema.pick({ autoCleanupEnabled: true }),
    answer: AutoCleanupSchema,
  },
  /** The latest first. Pages count from 1. */
  cleanupRecords: {
    method: "GET",
    path: "/api/security/cleanup/records",
    query: z.object({ search: z.string(), page: z.coerce.number<number>().int().positive() }),
    answer: z.object({ records: z.array(CleanupRecordSchema), total: z.number() }),
  },
  watermark: { method: "GET", path: "/api/watermark/switch", answer: WatermarkSchema },
  setWatermark: { method: "POST", path: "/api/watermark/switch", body: WatermarkSchema, answer: WatermarkSchema },
  selfEvolution: { method: "GET", path: "/api/agents-policy/self-evolution", answer: SelfEvolutionSchema },
  setSelfEvolution: {
    method: "POST",
    path: "/api/agents-policy/self-evolution",
    body: SelfEvolutionSchema,
    answer: SelfEvolutionSchema.extend({ success: z.boolean() }),
  },
} as const satisfies Record<string, Route>;

export const ROUTES = { ...LOCAL_ROUTES, ...CLOUD_ROUTES };

type Routes = typeof ROUTES;
export type LocalRouteName = keyof typeof LOCAL_ROUTES;
export type RouteName = keyof Routes;

type ParamNames<Path> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | ParamNames<Rest>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never;
type Part<Name extends RouteName, Key extends "query" | "body"> =
  Routes[Name] extends Record<Key, infer Schema extends z.ZodType> ? Schema : z.ZodUndefined;

type RouteParams<Name extends RouteName> = Record<ParamNames<Routes[Name]["path"]>, string>;
type RouteQuery<Name extends RouteName> = z.input<Part<Name, "query">>;
export type RouteBody<Name extends RouteName> = z.input<Part<Name, "body">>;
export type RouteAnswer<Name extends RouteName> = z.output<Routes[Name]["answer"]>;

/** What a caller hands in: `params` and `body` where the route has them. */
export type RouteInput<Name extends RouteName> = { query?: RouteQuery<Name> } & ([keyof RouteParams<Name>] extends [
  never,
]
  ? { params?: undefined }
  : { params: RouteParams<Name> }) &
  (Routes[Name] extends { body: z.ZodType } ? { body: RouteBody<Name> } : { body?: undefined });

/** The same, as the backend has it after checking. */
export interface RouteRequest<Name extends RouteName> {
  readonly params: RouteParams<Name>;
  readonly query: z.output<Part<Name, "query">>;
  readonly body: z.output<Part<Name, "body">>;
}
