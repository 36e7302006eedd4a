/** A public list of wishes for the program. Field names are spelled as in the cloud. */
import { z } from "zod";

export const WISH_TYPES = ["feature", "improvement", "problem", "other"] as const;
export type WishType = (typeof WISH_TYPES)[number];

/** "rejected" wishes have a reason. */
export const WISH_STATUSES = ["pending", "planned", "developing", "done", "rejected"] as const;
export type WishStatus = (typeof WISH_STATUSES)[number];

export const WISH_ORDERS = ["latest", "boosts"] as const;
export type WishOrder = (typeof WISH_ORDERS)[number];

export const WishSchema = z.object({
  id: z.string().min(1),
  title: z.string(),
  type: z.enum(WISH_TYPES),
  type_name: z.string(),
  description: z.string().nullish(),
  status: z.enum(WISH_STATUSES),
  status_name: z.string(),
  boost_count: z.number(),
  boosted_by_me: z.boolean(),
  author_name: z.string(),
  /** Whether the person is the author, who can change and delete the wish. */
  created_by_me: z.boolean().nullish(),
  created_at: z.string(),
  images: z.array(z.object({ id: z.string().min(1) })).nullish(),
  reject_reason: z.string().nullish(),
  updated_at: z.string().nullish(),
});
export type Wish = z.infer<typeof WishSchema>;

export const WishQuerySchema = z.object({
  type: z.enum(WISH_TYPES).optional(),
  status: z.enum(WISH_STATUSES).optional(),
  mine: z.literal("true").optional(),
  order: z.enum(WISH_ORDERS),
  limit: z.coerce.number<number>().int().positive(),
  offset: z.coerce.number<number>().int().nonnegative(),
});

export const WishListSchema = z.object({
  wishes: z.array(WishSchema),
  total: z.number(),
  /** Whether the person may change the status of every wish, and delete it. */
  is_admin: z.boolean().nullish(),
});

export const WishDraftSchema = z.object({
  title: z.string(),
  type: z.enum(WISH_TYPES),
  description: z.string(),
  /** New pictures. */
  images: z.array(z.file()).optional(),
});
export type WishDraft = z.infer<typeof WishDraftSchema>;

/** Existing pictures that aren't listed are deleted. */
export const WishChangeSchema = WishDraftSchema.extend({ retainImageIds: z.array(z.string()).optional() });
export type WishChange = z.infer<typeof WishChangeSchema>;

export const WishStatusChangeSchema = z.object({
  status: z.enum(WISH_STATUSES),
  rejectReason: z.string().optional(),
});
export type WishStatusChange = z.infer<typeof WishStatusChangeSchema>;

/** Fields that the cloud leaves out have the requested values. */
export const WishStatusAnswerSchema = WishSchema.pick({
  status: true,
  status_name: true,
  reject_reason: true,
  updated_at: true,
}).partial();

export const WishBoostSchema = z.object({ action: z.enum(["boost", "unboost"]) });
export type WishBoost = z.infer<typeof WishBoostSchema>;

export const WishBoostAnswerSchema = z
  .object({ boosted: z.boolean(), boost_count: z.number(), boostCount: z.number() })
  .partial();
