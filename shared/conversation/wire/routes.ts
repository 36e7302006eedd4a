/**
 * Every route of the backend's API. Each needs the session, unless its `access` says otherwise. Requests and answers
 * are only validated by the backend: the schemas aren't part of the pages.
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

/** The form field that holds, as JSON, everything but the files. */
export const FORM_METADATA = "metadata";
/** The end of the names of form fields that can hold several files. */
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

/** The routes that the local backend answers by itself. */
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
  /** Returns a ZIP with the program's latest logs and the desktop's information, for whoever helps the person. */
  collectDiagnostics: {
    method: "POST",
    path: "/api/diagnostics",
    form: "files",
    body: z.object({ systemInfo: z.json().optional(), screenshot: z.file().optional() }),
    answer: z.custom<Response>(),
  },
  /**
   * The empty document in which the page shows foreign HTML. It gets the HTML from its parent, and can't reach anything
   * else.
   */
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
      /** The built-in agents, followed by the person's experts from the oldest to the newest. */
      agents: z.array(AgentRecordSchema),
      /** Deleted experts of which there are still messages. */
      formerAgents: z.array(AgentFaceSchema),
      teamEnabled: z.boolean(),
    }),
  },
  /** The agents that the person wants to see first. */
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
  /** Deletes an expert or a team. Threads keep its messages. Built-in agents can't be deleted. */
  deleteAgent: { method: "DELETE", path: "/api/agents/:id", answer: Done },
  /** The teams, beginning with those that come with the program. Each is also listed as an agent with the team's id. */
  teams: { method: "GET", path: "/api/teams", answer: z.object({ teams: z.array(TeamRecordSchema) }) },
  createTeam: { method: "POST", path: "/api/teams", body: TeamDraftSchema, answer: TeamRecordSchema },
  /** Deletes a message of a team's member. `id` is that of the team's reply, which keeps all others. */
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

  /** The skills, beginning with the person's own. */
  skills: { method: "GET", path: "/api/skills", answer: z.object({ skills: z.array(SkillSchema) }) },
  skillDetail: { method: "GET", path: "/api/skills/detail", query: SkillQuerySchema, answer: SkillDetailSchema },
  /** One of the files that are listed in the skill's detail. Pictures are returned as data URLs. */
  skillFile: {
    method: "GET",
    path: "/api/skills/file",
    query: SkillQuerySchema.extend({ path: PathSchema }),
    answer: z.object({ content: z.string(), isPicture: z.boolean() }),
  },
  /**
   * Installs a skill from files, each in the field of its path. An existing skill with the same name is only replaced
   * if `replace` is set.
   */
  installSkill: {
    method: "POST",
    path: "/api/skills",
    form: true,
    /** `skipScan`: the person has agreed after SKILL_SCAN_FAILED, which only backends that scan skills return. */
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
  /** Deletes a skill. Built-in skills can't be deleted. */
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

  /** The workspaces, the last used first. */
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
  /** Shows a folder in the system's file manager. */
  showFolder: {
    method: "POST",
    path: "/api/folders/show",
    access: "folderPicker",
    body: z.object({ path: PathSchema }),
    answer: Done,
  },

  /** The threads, the latest first, including archived ones. `search` looks in titles and messages. */
  listThreads: {
    method: "GET",
    path: "/api/threads",
    query: z.object({ deleted: z.enum(["true", "false"]).optional(), search: z.string().optional() }),
    answer: z.object({
      threads: z.array(ThreadSchema),
      /** The threads whose messages contain the searched text, each with the words around its latest occurrence. */
      saying: z.array(z.object({ threadId: z.string(), passage: z.string() })).optional(),
    }),
  },
  createThread: { method: "POST", path: "/api/threads", body: NewThreadSchema, answer: ThreadSchema },
  getThread: { method: "GET", path: "/api/threads/:id", answer: ThreadSchema },
  changeThread: { method: "PATCH", path: "/api/threads/:id", body: ThreadChangeSchema, answer: ThreadSchema },
  markThreadRead: { method: "POST", path: "/api/threads/:id/read", answer: ThreadSchema },
  /** Moves a thread to the trash, and stops its turn. */
  deleteThread: { method: "DELETE", path: "/api/threads/:id", answer: ThreadSchema },
  restoreThread: { method: "POST", path: "/api/threads/:id/restore", answer: ThreadSchema },
  /** Deletes a thread from the trash. The files in its project folder are kept. */
  purgeThread: { method: "DELETE", path: "/api/threads/:id/permanent", answer: Done },

  /**
   * The latest page of messages, or the one before the message with the id `before`. The oldest comes first, and the
   * running reply is included.
   */
  listMessages: {
    method: "GET",
    path: "/api/threads/:id/messages",
    query: z.object({
      before: z.string().optional(),
      limit: z.coerce.number<number>().int().min(1).max(200).default(50),
    }),
    answer: z.object({ messages: z.array(ChatMessageSchema), hasMore: z.boolean() }),
  },
  /** Sends a message. While a turn is running, it waits in the queue. */
  sendMessage: { method: "POST", path: "/api/threads/:id/messages", body: SendSchema, answer: SendAnswerSchema },
  /** Deletes a question with its answers. The message may be either of them. The model forgets them, too. */
  deleteExchange: {
    method: "DELETE",
    path: "/api/threads/:id/messages/:messageId",
    answer: z.object({ messageIds: z.array(z.string()) }),
  },
  /** The feedback by the ids of the replies. */
  feedbackByThread: {
    method: "GET",
    path: "/api/feedback/by-thread/:threadId",
    answer: z.record(z.string(), FeedbackEntrySchema),
  },
  /** Replaces an earlier vote on the same reply. */
  submitFeedback: { method: "POST", path: "/api/feedback", body: FeedbackRequestSchema, answer: FeedbackEntrySchema },
  clearFeedback: { method: "DELETE", path: "/api/feedback/:messageId", answer: Done },
  /** The answer is a stream with a `PolishEvent` on each line. */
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

  /** The target is the running reply's `extra.stream.invocationId`. */
  sendFollowUp: {
    method: "POST",
    path: "/api/threads/:id/invocations/:invocationId/follow-ups",
    body: FollowUpSchema,
    answer: ChatMessageSchema,
  },
  /** NOT_FOUND means that the follow-up never arrived. */
  getFollowUp: {
    method: "GET",
    path: "/api/threads/:id/invocations/:invocationId/follow-ups/:clientMessageId",
    answer: ChatMessageSchema,
  },

  /** The scheduled tasks, the latest first. */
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
  /** Deletes a scheduled task. The messages of its runs are kept. */
  deleteSchedule: { method: "DELETE", path: "/api/schedules/:id", answer: Done },
  /** Runs a task now, whatever its times are. */
  runSchedule: { method: "POST", path: "/api/schedules/:id/run", answer: ScheduleTaskRecordSchema },
  /** The runs of one task or of all tasks, the latest first. */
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

  /** The sites, the latest first. */
  sites: { method: "GET", path: "/api/sites", answer: z.object({ sites: z.array(SiteSchema) }) },
  changeSite: {
    method: "PATCH",
    path: "/api/sites/:id",
    body: z.object({ name: SiteNameSchema, favorite: z.boolean() }).partial(),
    answer: SiteSchema,
  },
  /** Deletes a site with all its revisions. The data that it has stored is in the page. */
  deleteSite: { method: "DELETE", path: "/api/sites/:id", answer: Done },
  /** The newest revision, unless one is given. */
  sitePreview: {
    method: "GET",
    path: "/api/sites/:id/preview",
    query: z.object({ revision: z.coerce.number<number>().int().optional() }),
    answer: SitePlaceSchema,
  },
  /** Browsers cache the cover by its `version`. */
  siteCover: {
    method: "GET",
    path: "/api/sites/:id/cover",
    query: z.object({ version: z.string() }),
    answer: z.custom<Response>(),
  },
  /** `snapshot` is a picture of the revision `codeVersion`, as a data URL. */
  siteThumbnail: {
    method: "POST",
    path: "/api/sites/:id/local-thumbnail",
    access: "desktop",
    body: z.object({ codeVersion: z.int(), snapshot: z.string().optional() }),
    answer: z.object({ ready: z.boolean() }),
  },

  /** These two return the requests of all threads, the oldest first. */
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
  /** The permissions, the latest first. */
  grants: { method: "GET", path: "/api/authorization/grants", answer: z.object({ grants: z.array(GrantSchema) }) },
  revokeGrant: { method: "DELETE", path: "/api/authorization/grants/:id", answer: Done },
  /** If there are no answers, the questions are skipped. */
  answerQuestions: {
    method: "POST",
    path: "/api/ask-user-question/respond",
    body: z.object({ requestId: z.string(), answers: z.array(QuestionAnswerSchema).max(20) }),
    answer: Done,
  },
  /** Stops the countdown for good, because the person has begun to answer. */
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
    /** `view` is a smaller version of a large picture, for models. */
    body: z.object({ file: z.file(), view: z.file().optional() }),
    answer: AttachmentSchema,
  },
  uploadDataUrl: {
    method: "POST",
    path: "/api/uploads/images/from-data-url",
    body: z.object({ dataUrl: z.string() }),
    answer: AttachmentSchema,
  },
  /** The files with absolute paths, those nearest to the folder first. Links are left out. */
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
  /** These two return each path as it was given. */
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
  /** Returns the file itself, of any size and in ranges. The path can be used as the `src` of a picture or a player. */
  streamFile: { method: "GET", path: "/api/projects/file", query: LocalFileSchema, answer: z.custom<Response>() },
  /** Opens a document or a folder with the system's program for it. */
  openLocal: { method: "POST", path: "/api/projects/open-local", body: LocalFileSchema, answer: Done },

  /** `filePath` is in the thread's project, or is the address of an upload. */
  attestPptx: {
    method: "POST",
    path: "/api/projects/attest-pptx",
    body: z.object({ threadId: z.string(), filePath: PathSchema, projectPath: z.string().optional() }),
    answer: z.object({ attestation: z.string() }),
  },
  /** Does the same for a workbook. */
  attestXlsx: {
    method: "POST",
    path: "/api/projects/attest-xlsx",
    body: z.object({ threadId: z.string(), filePath: PathSchema, projectPath: z.string().optional() }),
    answer: z.object({ attestation: z.string() }),
  },
  /** An expired receipt is accepted as long as the file is still the one that it names. */
  confirmPptxSaved: {
    method: "POST",
    path: "/api/pptx/saved",
    body: z.object({ receipt: z.string() }),
    answer: SaveConfirmationSchema,
  },

  /** These two create a thread for working on a copy of a presentation. The same key always returns the same thread. */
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
      /**
       * For a presentation written as HTML: a file named after it, which lists what the browser has drawn on each page.
       */
      pages: z.file().optional(),
    }),
    answer: CoWritingThreadSchema,
  },
  /** Returns the thread's copy of an attached presentation or workbook. */
  copyAttachment: {
    method: "POST",
    path: "/api/co-writing/initialize-attachment",
    body: z.object({ threadId: z.string(), attachmentUrl: z.string(), idempotencyKey: CopyRequestIdSchema }),
    answer: CopyAnswerSchema,
  },
  /** Creates a missing copy again. An existing one is not changed. */
  restoreCopy: {
    method: "POST",
    path: "/api/co-writing/restore",
    body: z.object({ threadId: z.string(), requestId: z.string(), confirmed: z.literal(true) }),
    answer: CopyAnswerSchema,
  },

  /** The templates, the latest first. */
  slideTemplates: {
    method: "GET",
    path: "/api/slide-templates",
    answer: z.object({ templates: z.array(SlideTemplateSchema) }),
  },
  /** Resolves when the template has been made or has failed. */
  addSlideTemplate: {
    method: "POST",
    path: "/api/slide-templates",
    form: true,
    body: z.object({ file: z.file() }),
    answer: SlideTemplateSchema,
  },
  deleteSlideTemplate: { method: "DELETE", path: "/api/slide-templates/:id", answer: Done },
  /** The first page of the template, in the form that the painter of slides takes. */
  slideTemplateCover: { method: "GET", path: "/api/slide-templates/:id/cover", answer: z.unknown() },

  /**
   * The models, the oldest first. If `keysPersist` is false, the system has no store for secrets, and keys last until
   * the backend stops. `chosenId` is the model that was chosen last in any conversation.
   */
  listModels: {
    method: "GET",
    path: "/api/model-configs",
    answer: Models.extend({ keysPersist: z.boolean(), chosenId: z.string().optional() }),
  },
  /** Chooses the model for new conversations and for editors without one. */
  chooseModel: { method: "PUT", path: "/api/model-configs/:id/choice", answer: Done },
  changeModel: { method: "PATCH", path: "/api/model-configs/:id", body: ModelChangeSchema, answer: ModelConfigSchema },
  deleteModel: { method: "DELETE", path: "/api/model-configs/:id", answer: Done },
  /** Tests a model with a real request. */
  testModel: { method: "POST", path: "/api/model-configs/test", body: ModelTestSchema, answer: ModelTestResultSchema },
  /** The model of new conversations, for an editor without one. */
  lentModel: {
    method: "GET",
    path: "/api/lent-model",
    access: "desktop",
    answer: z.object({ model: LentModelSchema.optional() }),
  },
  /** Returns the provider's own answer. */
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
  /** The connectors, the oldest first. */
  connectors: { method: "GET", path: "/api/mcp-connectors", answer: z.array(McpConnectorSchema) },
  connectorCatalogue: { method: "GET", path: "/api/mcp-connectors/builtin", answer: z.array(CatalogueEntrySchema) },
  /**
   * Connects a service of the catalogue, or changes the credentials of an installed one. The values go by the names of
   * their fields.
   */
  installConnector: {
    method: "POST",
    path: "/api/mcp-connectors/builtin/:catalogKey",
    body: z.object({ values: z.record(z.string(), z.string()) }),
    answer: McpConnectorSchema,
  },
  /** The routes that save or connect wait a while for the connection, and return its state. */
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
  /** Returns the page on which the person gives access. Afterwards the connector connects by itself. */
  authorizeConnector: {
    method: "POST",
    path: "/api/mcp-connectors/:id/authorize",
    answer: z.object({ url: z.string() }),
  },
  /**
   * `config` is the JSON that MCP clients share: {"mcpServers": {NAME: {…}}}. Either all of its servers are added, or
   * none.
   */
  importConnectors: {
    method: "POST",
    path: "/api/mcp-connectors/import",
    body: z.object({ config: z.string() }),
    answer: z.array(McpConnectorSchema),
  },
  connectorIcon: { method: "GET", path: "/api/mcp-connectors/:id/icon", answer: z.custom<Response>() },
  connectorTools: { method: "GET", path: "/api/mcp-connectors/:id/tools", answer: z.array(ConnectorToolSchema) },
  /** Returns the server's own answer. */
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
  /** Loads a file from the web that is named in a foreign text. */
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
  /** Whether conversations are deleted for good after some time in the trash. */
  autoCleanup: { method: "GET", path: "/api/security/cleanup", answer: AutoCleanupSchema },
  setAutoCleanup: {
    method: "PUT",
    path: "/api/security/cleanup",
    body: AutoCleanupSchema.pick({ autoCleanupEnabled: true }),
    answer: AutoCleanupSchema,
  },
  /** The deleted conversations, the latest first. Pages count from 1. */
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

/** The arguments of a call: `params` and `body` if the route has them. */
export type RouteInput<Name extends RouteName> = { query?: RouteQuery<Name> } & ([keyof RouteParams<Name>] extends [
  never,
]
  ? { params?: undefined }
  : { params: RouteParams<Name> }) &
  (Routes[Name] extends { body: z.ZodType } ? { body: RouteBody<Name> } : { body?: undefined });

/** A validated request, as the backend receives it. */
export interface RouteRequest<Name extends RouteName> {
  readonly params: RouteParams<Name>;
  readonly query: z.output<Part<Name, "query">>;
  readonly body: z.output<Part<Name, "body">>;
}
