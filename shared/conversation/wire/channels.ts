/** Messaging platforms through which people talk with their agents. The cloud runs the bots. */
import { z } from "zod";

/** Whatever the page needs of a platform it reads leniently, so that new ones can be offered to older pages. */
export const ChannelListSchema = z.object({ platforms: z.array(z.unknown()) });

/** By the names of the fields. */
export const ChannelValuesSchema = z.record(z.string(), z.string());

export const ChannelTestSchema = z
  .object({
    ok: z.boolean(),
    error: z.string(),
    details: z.string(),
    message: z.string(),
    warnings: z.array(z.string()),
    bot: z.object({ name: z.string(), openId: z.string() }).partial(),
  })
  .partial();

/** Without `applied`, what was stored has not reached the running bots. */
export const ChannelChangeSchema = z.object({ runtime: z.object({ applied: z.boolean() }).optional() });

export const WecomBotSchema = z.object({ botId: z.string(), secret: z.string() });

/** What a code to be scanned says, and the name under which one asks after it. */
export const ScanCodeSchema = z.object({ ticket: z.string().min(1), content: z.string().min(1) });

const SCAN_STATES = ["waiting", "scanned", "authorized", "expired"] as const;
export const ScanStateSchema = z.object({ status: z.enum(SCAN_STATES) });
