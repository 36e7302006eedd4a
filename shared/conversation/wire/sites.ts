/** Web pages that agents have made and that the person keeps independently of the conversation. */
import { z } from "zod";

export const SITE_NAME_MAX_LENGTH = 60;

export const SiteNameSchema = z.string().trim().min(1).max(SITE_NAME_MAX_LENGTH);

export const SiteSchema = z.object({
  id: z.uuid(),
  name: z.string(),
  /** The name that an agent gave the site when it last released it. */
  releasedAs: z.string(),
  favorite: z.boolean(),
  /** The number of the last revision, from 1. */
  revision: z.int(),
  createdAt: z.number(),
  /** The time of the last release. */
  updatedAt: z.number(),
  /** The conversation in which the site was last changed, if it still exists. */
  threadId: z.string().optional(),
  /** The newest revision with a picture. */
  coverRevision: z.int().optional(),
});
export type Site = z.infer<typeof SiteSchema>;

/** A site that a reply has released. */
export const SiteDeliverySchema = z.object({ appId: z.uuid(), revision: z.int(), name: z.string() });
export type SiteDelivery = z.infer<typeof SiteDeliverySchema>;

/** The start page of every site. */
export const SITE_INDEX = "index.html";

/** The files of a revision on this device. */
export const SitePlaceSchema = z.object({
  name: z.string(),
  revision: z.int(),
  /** A folder that file routes accept as a project. */
  folder: z.string(),
  /** The start page as a `file:` URL. */
  localUrl: z.string(),
});
export type SitePlace = z.infer<typeof SitePlaceSchema>;

export const SITE_COVER_SIZE = { width: 960, height: 540 } as const;
