/** Content that is shared through the cloud as a web page. It is reviewed before it goes online. */
import { z } from "zod";

/** Field names are spelled as in the cloud's other records. */
export const ShareRequestSchema = z.object({
  thread_id: z.string(),
  message_ids: z.array(z.string()),
  artifact_paths: z.array(z.string()),
  title: z.string().optional(),
});

/** "offline" shares were refused in the review, and "deleted" ones were taken down. */
export const SHARE_STATUSES = ["draft", "pending_upload", "online", "offline", "deleted"] as const;
export type ShareStatus = (typeof SHARE_STATUSES)[number];

export const ShareStatusSchema = z.object({ status: z.enum(SHARE_STATUSES) });

export const CreatedShareSchema = z.object({
  share_id: z.string().regex(/^[A-Za-z0-9]{25}$/),
  share_url: z.url({ protocol: /^https$/ }),
  status: z.string().optional(),
  /** The content as the cloud has stored it. */
  content: z.unknown().optional(),
});
export type CreatedShare = z.infer<typeof CreatedShareSchema>;

export const MiniProgramCodeSchema = z.object({ share_id: z.string(), qrcode: z.string() });

/** A conversation, or only files. */
export const SHARE_KINDS = ["chat", "artifact"] as const;
export type ShareKind = (typeof SHARE_KINDS)[number];

const ShareRecordSchema = z.object({
  share_id: z.string().min(1),
  title: z.string(),
  type: z.enum(SHARE_KINDS),
  status: z.enum(SHARE_STATUSES),
  created_at: z.string(),
  expires_at: z.string(),
  share_url: z.string(),
  revoked_at: z.string().nullish(),
});
export type ShareRecord = z.infer<typeof ShareRecordSchema>;

export const ShareListSchema = z.object({ data: z.array(ShareRecordSchema), total: z.number() });
