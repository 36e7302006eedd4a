/** A new version of the program. The backend downloads and checks it, and the desktop installs it. */
import { z } from "zod";

export const VersionSchema = z.object({
  curversion: z.string(),
  lastversion: z.string(),
  /** The new features, as plain text. */
  description: z.string(),
  releasedAt: z.string().optional(),
  /** The running version may no longer be used. */
  is_need_force_upgrade: z.boolean().optional(),
});

export const DownloadTaskSchema = z.object({ taskId: z.string().regex(/^version-\d[\w.+-]{0,63}$/) });

export const DownloadProgressSchema = z.object({
  /** "completed" means that the installer was checked, too. */
  status: z.enum(["downloading", "completed", "error"]),
  totalBytes: z.number(),
  receivedBytes: z.number(),
  errorMessage: z.string().nullish(),
});
export type DownloadProgress = z.infer<typeof DownloadProgressSchema>;

/** A token for the desktop, which can be used once. */
export const HandoffSchema = z.object({ handoffToken: z.string() });
