/** Routes that only the maker's cloud could answer. The local backend refuses them with NOT_AVAILABLE. */
import { z } from "zod";
import { DeregistrationSchema, MemoryChangeSchema, MemoryEntrySchema, MemoryStatusSchema } from "./account.ts";
import {
  ChannelChangeSchema,
  ChannelListSchema,
  ChannelTestSchema,
  ChannelValuesSchema,
  ScanCodeSchema,
  ScanStateSchema,
  WecomBotSchema,
} from "./channels.ts";
import { DocumentTicketSchema, SpaceSchema } from "./cloud-documents.ts";
import { ConnectorCodeSchema } from "./connectors.ts";
import { ProblemReportSchema, ReceivedReportSchema } from "./problem-feedback.ts";
import { Done, type Route } from "./route.ts";
import { ConsentSchema } from "./security.ts";
import {
  CreatedShareSchema,
  MiniProgramCodeSchema,
  SHARE_KINDS,
  ShareListSchema,
  ShareRequestSchema,
  ShareStatusSchema,
} from "./shares.ts";
import { SkillSuggestionSchema, SkillVersionSchema } from "./skill-evolution.ts";
import { TeamResourceSchema } from "./skills.ts";
import { DownloadProgressSchema, DownloadTaskSchema, HandoffSchema } from "./updates.ts";
import {
  WishBoostAnswerSchema,
  WishBoostSchema,
  WishChangeSchema,
  WishDraftSchema,
  WishListSchema,
  WishQuerySchema,
  WishSchema,
  WishStatusAnswerSchema,
  WishStatusChangeSchema,
} from "./wishes.ts";

const updateStep = <Step extends string, Answer extends z.ZodType>(step: Step, answer: Answer) =>
  ({ method: "POST", path: `/api/download/${step}`, body: DownloadTaskSchema, answer }) as const;

const OcrToolsSchema = z.object({ toolIds: z.array(z.string()) });

export const CLOUD_ROUTES = {
  /** These need the feature `updates`. */
  startDownload: updateStep("start", DownloadProgressSchema),
  downloadStatus: updateStep("status", DownloadProgressSchema),
  cancelDownload: updateStep("cancel", Done),
  /** Removes what is left of a download. */
  clearDownload: updateStep("clear", Done),
  requestInstall: updateStep("install-request", HandoffSchema),

  /** These three need the feature `analytics`. */
  reportAnalytics: {
    method: "POST",
    path: "/api/analytics/events",
    body: z.object({ platformId: z.string(), events: z.array(z.unknown()) }),
    answer: Done,
  },
  modelImprovement: { method: "GET", path: "/api/privacy/model-improvement", answer: ConsentSchema },
  setModelImprovement: {
    method: "POST",
    path: "/api/privacy/model-improvement",
    body: ConsentSchema,
    answer: ConsentSchema.partial().extend({ success: z.boolean(), message: z.string().optional() }),
  },

  /** Needs the feature `expertMarket`. */
  expertMarket: { method: "GET", path: "/api/experts", answer: z.object({ experts: z.array(z.unknown()) }) },

  /** These three need the feature `teamResources`. */
  teamResources: {
    method: "GET",
    path: "/api/enterprise/resources",
    answer: z.object({ resources: z.array(TeamResourceSchema) }),
  },
  installTeamResource: { method: "POST", path: "/api/enterprise/resources/:id/install", answer: Done },
  removeTeamResource: {
    method: "DELETE",
    path: "/api/enterprise/resources/:id",
    /** Removes the resource even if an expert needs it. */
    query: z.object({ confirmed: z.literal("true").optional() }),
    answer: Done,
  },

  /** These five need the feature `onlineShares`. */
  createShare: { method: "POST", path: "/api/shares", body: ShareRequestSchema, answer: CreatedShareSchema },
  /** The shares, the latest first. */
  listShares: {
    method: "GET",
    path: "/api/shares",
    query: z.object({
      type: z.enum(SHARE_KINDS),
      limit: z.coerce.number<number>().int().positive(),
      offset: z.coerce.number<number>().int().nonnegative(),
    }),
    answer: ShareListSchema,
  },
  /** Takes a share offline, so that its link no longer works. */
  revokeShare: { method: "DELETE", path: "/api/shares/:id", answer: Done },
  shareStatus: { method: "GET", path: "/api/shares/:id", answer: ShareStatusSchema },
  shareMiniProgramCode: {
    method: "POST",
    path: "/api/shares/:id/wxlink",
    body: z.object({ qrcode: z.literal(true), url_link: z.literal(false) }),
    answer: MiniProgramCodeSchema,
  },
  /** Needs the feature `cloudAccount`. Deletes everything of the account from the cloud. */
  deregisterAccount: { method: "POST", path: "/api/account/cancel-subscription", answer: DeregistrationSchema },
  /** These five need the feature `cloudMemory`. */
  memoryStatus: { method: "GET", path: "/api/memory/status", answer: MemoryStatusSchema },
  changeMemory: { method: "PATCH", path: "/api/memory/status", body: MemoryChangeSchema, answer: MemoryStatusSchema },
  /** Starts reading the latest conversations, which takes a while. */
  updateMemory: { method: "POST", path: "/api/memory/update", answer: MemoryStatusSchema },
  memories: { method: "GET", path: "/api/memory/entries", answer: z.object({ entries: z.array(MemoryEntrySchema) }) },
  forgetMemory: { method: "DELETE", path: "/api/memory/entries/:id", answer: Done },

  /** These need the feature `messagingChannels`. */
  channels: { method: "GET", path: "/api/connector/platforms", answer: ChannelListSchema },
  testChannel: {
    method: "POST",
    path: "/api/connector/test/:id",
    body: ChannelValuesSchema,
    answer: ChannelTestSchema,
  },
  disconnectWecom: { method: "POST", path: "/api/connector/wecom/disconnect", answer: Done },
  connectWecomBot: {
    method: "POST",
    path: "/api/connector/wecom/manual/connect",
    body: WecomBotSchema,
    answer: Done,
  },
  disconnectWecomBot: {
    method: "POST",
    path: "/api/connector/wecom/manual/disconnect",
    body: z.object({}),
    answer: Done,
  },
  disconnectChannel: { method: "POST", path: "/api/connector/:id/disconnect", answer: ChannelChangeSchema },
  /** Changes the settings of a channel. A sensitive value that is left out stays as it is. */
  saveChannel: {
    method: "PUT",
    path: "/api/connector/:id/fields",
    body: ChannelValuesSchema,
    answer: ChannelChangeSchema,
  },
  /** A code to be scanned with the platform's own app. */
  channelCode: { method: "POST", path: "/api/connector/:id/scan", answer: ScanCodeSchema },
  channelCodeState: { method: "GET", path: "/api/connector/:id/scan/:ticket", answer: ScanStateSchema },

  /** These two are for services of the catalogue that know only the maker. */
  connectorCode: { method: "POST", path: "/api/connector/:catalogKey/qrcode", answer: ConnectorCodeSchema },
  /** The parameters with which the service has sent the person back. */
  finishConnectorLogin: {
    method: "POST",
    path: "/api/mcp-connectors/builtin/oauth/callback",
    body: z.object({ code: z.string(), state: z.string() }),
    answer: Done,
  },

  /** These four need the feature `skillEvolution`. */
  skillSuggestions: {
    method: "GET",
    path: "/api/skill-evolution/suggestions",
    answer: z.object({ suggestions: z.array(SkillSuggestionSchema) }),
  },
  acceptSkillSuggestions: {
    method: "POST",
    path: "/api/skill-evolution/accept",
    body: z.object({ skillName: z.string() }),
    answer: z.object({ acceptedCount: z.int() }).partial(),
  },
  rejectSkillSuggestions: {
    method: "POST",
    path: "/api/skill-evolution/reject",
    body: z.object({ skillName: z.string() }),
    answer: z.object({ rejectedCount: z.int() }).partial(),
  },
  /** The changes of skills, the latest first. */
  skillChangelog: {
    method: "GET",
    path: "/api/skill-evolution/changelog",
    query: z.object({ skillName: z.string() }),
    answer: z.object({ versions: z.array(SkillVersionSchema) }),
  },

  /** These three need the feature `textRecognition`. */
  ocrTools: {
    method: "GET",
    path: "/api/ocr/tools",
    /** Whether agents may use each tool, by its id. */
    answer: z.object({ toolStatus: z.record(z.string(), z.boolean()) }),
  },
  openOcrTools: { method: "POST", path: "/api/ocr/tools/open", body: OcrToolsSchema, answer: Done },
  closeOcrTools: { method: "POST", path: "/api/ocr/tools/close", body: OcrToolsSchema, answer: Done },

  /** Needs the feature `modelMarket`. */
  modelMarket: {
    method: "GET",
    path: "/api/maas-models",
    answer: z.object({ list: z.array(z.unknown()), models: z.array(z.unknown()) }).partial(),
  },

  /** These two need the feature `cloudDocuments`. */
  spaces: { method: "GET", path: "/api/spaces", answer: z.object({ spaces: z.array(SpaceSchema) }) },
  documentTicket: {
    method: "POST",
    path: "/api/cloud-documents/ticket",
    body: DocumentTicketSchema.partial(),
    answer: DocumentTicketSchema,
  },

  /** These two need the feature `problemFeedback`. */
  saveFeedbackDraft: {
    method: "PUT",
    path: "/api/problem-feedback/draft",
    form: true,
    body: ProblemReportSchema,
    answer: Done,
  },
  submitProblemFeedback: {
    method: "POST",
    path: "/api/problem-feedback",
    form: true,
    body: ProblemReportSchema,
    answer: ReceivedReportSchema,
  },

  /** These eight need the feature `wishWall`. */
  listWishes: { method: "GET", path: "/api/wish-wall/wishes", query: WishQuerySchema, answer: WishListSchema },
  getWish: { method: "GET", path: "/api/wish-wall/wishes/:id", answer: WishSchema },
  createWish: { method: "POST", path: "/api/wish-wall/wishes", form: "files", body: WishDraftSchema, answer: Done },
  editWish: { method: "PUT", path: "/api/wish-wall/wishes/:id", form: "files", body: WishChangeSchema, answer: Done },
  deleteWish: { method: "DELETE", path: "/api/wish-wall/wishes/:id", answer: Done },
  changeWishStatus: {
    method: "POST",
    path: "/api/wish-wall/wishes/:id/status",
    body: WishStatusChangeSchema,
    answer: WishStatusAnswerSchema,
  },
  boostWish: {
    method: "POST",
    path: "/api/wish-wall/wishes/:id/boost",
    body: WishBoostSchema,
    answer: WishBoostAnswerSchema,
  },
  /** The path can be used as the `src` of a picture. */
  wishImage: { method: "GET", path: "/api/wish-wall/wishes/:id/images/:imageId", answer: z.custom<Response>() },
} as const satisfies Record<string, Route>;
