/** Web pages that agents have made for the person, who keeps them beyond the conversation. */
import { z } from "zod";

export const SITE_NAME_MAX_LENGTH = 60;

export const SiteNameSchema = z.string().trim().min(1).max(SITE_NAME_MAX_LENGTH);

export const SiteSchema = z.object({
  id: z.uuid(),
  name: z.string(),
  /** What an agent called it last. */
  releasedAs: z.string(),
  favorite: z.boolean(),
  /** Of what was released last. It counts from 1. */
  revision: z.int(),
  createdAt: z.number(),
  /** When that was released. */
  updatedAt: z.number(),
  /** Where it was last worked on, if that conversation is still there. */
  threadId: z.string().optional(),
  /** Of the newest revision of which there is a picture. */
  coverRevision: z.int().optional(),
});
export type Site = z.infer<typeof SiteSchema>;

/** What a reply has released. */
export const SiteDeliverySchema = z.object({ appId: z.uuid(), revision: z.int(), name: z.string() });
export type SiteDelivery = z.infer<typeof SiteDeliverySchema>;

/** The page that each site begins with. */
export const SITE_INDEX = "index.html";

/** One revision, as it lies on this device. */
export const SitePlaceSchema = z.object({
  name: z.string(),
  revision: z.int(),
  /** File routes reach it as a project. */
  folder: z.string(),
  /** A `file:` address. */
  localUrl: z.string(),
});
export type SitePlace = z.infer<typeof SitePlaceSchema>;

export const SITE_COVER_SIZE = { width: 960, height: 540 } as const;
