import { routePath, type Wish, type WishStatus, type WishType } from "../../../shared/conversation/index.ts";

export interface WishRecord {
  readonly id: string;
  readonly title: string;
  readonly type: WishType;
  readonly typeName: string;
  readonly description: string;
  readonly status: WishStatus;
  readonly statusName: string;
  readonly boostCount: number;
  readonly boostedByMe: boolean;
  readonly authorName: string;
  readonly createdByMe: boolean;
  readonly createdAt: string;
  readonly images: readonly { readonly id: string }[];
  readonly rejectReason: string | null;
  readonly updatedAt: string;
}

/** The HTML entities that occur in the service's texts. */
const ENTITIES: Readonly<Record<string, string>> = {
  "&nbsp;": "\u00a0",
  "&lt;": "<",
  "&gt;": ">",
  "&amp;": "&",
  "&quot;": '"',
  "&#39;": "'",
  "&hellip;": "…",
  "&ldquo;": "“",
  "&rdquo;": "”",
  "&lsquo;": "‘",
  "&rsquo;": "’",
  "&middot;": "·",
  "&mdash;": "—",
};

/** Decodes entities in a single pass, so that decoded text isn't decoded again. */
export function decodeWishEntities(text: string | null | undefined): string {
  return (text ?? "").replace(/&#?\w+;/g, (entity) => (Object.hasOwn(ENTITIES, entity) && ENTITIES[entity]) || entity);
}

export function normalizeWish(wish: Wish): WishRecord {
  return {
    id: wish.id,
    title: decodeWishEntities(wish.title),
    type: wish.type,
    typeName: wish.type_name,
    description: decodeWishEntities(wish.description),
    status: wish.status,
    statusName: wish.status_name,
    boostCount: wish.boost_count,
    boostedByMe: wish.boosted_by_me,
    authorName: wish.author_name,
    createdByMe: wish.created_by_me ?? false,
    createdAt: wish.created_at,
    images: wish.images ?? [],
    rejectReason: decodeWishEntities(wish.reject_reason) || null,
    updatedAt: wish.updated_at ?? "",
  };
}

export function wishImageUrl(id: string, imageId: string): string {
  return routePath("wishImage", { params: { id, imageId } });
}
