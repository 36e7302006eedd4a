/**
 * The sources and articles of a news feed. Nothing in this program collects or shows them: these are only the records
 * that it would exchange with such a feed.
 */
import { z } from "zod";

const filled = z.string().min(1);
const tier = z.literal([1, 2, 3, 4]);
const keywords = z.array(filled).optional();

export const SignalSourceSchema = z.object({
  id: z.string().regex(/^[A-Za-z0-9][\w-]*$/, 'source id must be a safe slug (letters, numbers, "_" or "-")'),
  name: filled,
  url: z.url(),
  tier,
  category: z.enum(["official", "papers", "research", "engineering", "community", "other"]),
  enabled: z.boolean(),
  fetch: z.object({
    method: z.enum(["rss", "api", "webpage"]),
    selector: filled.optional(),
    timeoutMs: z.int().positive().optional(),
    headers: z.record(z.string(), z.string()).optional(),
  }),
  schedule: z.object({ frequency: z.enum(["hourly", "daily", "weekly", "manual"]) }),
  filters: z.object({ keywords: z.object({ include: keywords, exclude: keywords }).optional() }).optional(),
});

export const SignalSourceConfigSchema = z.object({ version: z.literal(1), sources: z.array(SignalSourceSchema) });

export const SignalArticleSchema = z.object({
  id: filled,
  title: filled,
  /** The source's id. */
  source: filled,
  publishedAt: filled,
  fetchedAt: filled,
  filePath: filled,
  url: z.url(),
  tier,
  status: z.enum(["inbox", "read", "archived", "starred"]),
  tags: z.array(z.string()),
  summary: z.string().optional(),
  note: z.string().optional(),
  deletedAt: z.string().optional(),
  lastStudiedAt: z.string().optional(),
  studyCount: z.int().nonnegative().optional(),
});

export const SignalArticleUpdateSchema = SignalArticleSchema.pick({
  status: true,
  tags: true,
  summary: true,
  note: true,
  deletedAt: true,
}).partial();
