/** Messaging platforms on which people can talk with their agents. The cloud runs the bots. */
import { z } from "zod";

/** The page checks only the fields that it needs, so that older pages can show new platforms. */
export const ChannelListSchema = z.object({ platforms: z.array(z.unknown()) });

/** Values by the names of their fields. */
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

/** If `applied` is missing, the bots don't know the stored values yet. */
export const ChannelChangeSchema = z.object({ runtime: z.object({ applied: z.boolean() }).optional() });

export const WecomBotSchema = z.object({ botId: z.string(), secret: z.string() });

/** The content of a code that is to be scanned, and the ticket for asking whether it was. */
export const ScanCodeSchema = z.object({ ticket: z.string().min(1), content: z.string().min(1) });

const SCAN_STATES = ["waiting", "scanned", "authorized", "expired"] as const;
export const ScanStateSchema = z.object({ status: z.enum(SCAN_STATES) });
