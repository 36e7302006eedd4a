/** What is shared through the cloud as a web page. It is reviewed before it goes online. */
import { z } from "zod";

/** As others of the cloud's records, they keep its spelling. */
export const ShareRequestSchema = z.object({
  thread_id: z.string(),
  message_ids: z.array(z.string()),
  artifact_paths: z.array(z.string()),
  title: z.string().optional(),
});

export const ShareStatusSchema = z.object({
  status: z.enum(["draft", "pending_upload", "online", "offline", "deleted"]),
});

export const CreatedShareSchema = ShareStatusSchema.extend({
  share_id: z.string().regex(/^[A-Za-z0-9]{25}$/),
  share_url: z.url({ protocol: /^https$/ }),
});

export const MiniProgramCodeSchema = z.object({ share_id: z.string(), qrcode: z.string() });
