/** A newer version of the program, which the backend downloads and checks, and the desktop installs. */
import { z } from "zod";

export const VersionSchema = z.object({
  curversion: z.string(),
  lastversion: z.string(),
  /** What is new, as plain text. */
  description: z.string(),
  releasedAt: z.string().optional(),
  /** The running version can't be used any more. */
  is_need_force_upgrade: z.boolean().optional(),
});

export const DownloadTaskSchema = z.object({ taskId: z.string().regex(/^version-\d[\w.+-]{0,63}$/) });

export const DownloadProgressSchema = z.object({
  /** "completed" only once the installer has been checked. */
  status: z.enum(["downloading", "completed", "error"]),
  totalBytes: z.number(),
  receivedBytes: z.number(),
  errorMessage: z.string().nullish(),
});
export type DownloadProgress = z.infer<typeof DownloadProgressSchema>;

/** Single-use, and good for the desktop alone. */
export const HandoffSchema = z.object({ handoffToken: z.string() });
