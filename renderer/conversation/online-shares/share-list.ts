/** Loads the list of what the person has published. */
import {
  ROUTES,
  routePath,
  type ShareKind,
  ShareListSchema,
  type ShareRecord,
  type ShareStatus,
} from "../../../shared/conversation/index.ts";
import { apiFetch } from "../backend-access/index.ts";
import { toShareError } from "./errors.ts";
import { t } from "./texts.ts";

export const PAGE_SIZE = 20;
/** The number of pages that are loaded in addition when all shares on a page are hidden. */
const MAX_EXTRA_PAGES = 5;
const HIDDEN: readonly ShareStatus[] = ["deleted"];

export interface ShareListItem {
  readonly shareId: string;
  readonly name: string;
  readonly kind: ShareKind;
  readonly status: ShareStatus;
  /** NaN if the cloud has given no date. */
  readonly sharedAt: number;
  readonly expiresAt: string;
  readonly revokedAt: string | null;
  readonly shareUrl: string;
}

interface SharePage {
  readonly items: readonly ShareListItem[];
  readonly total: number;
  /** The number of shares on the page, including hidden ones. */
  readonly receivedCount: number;
}

interface PageQuery {
  readonly kind: ShareKind;
  readonly limit: number;
  readonly offset: number;
}

export type ShareListService = (query: PageQuery, signal: AbortSignal) => Promise<SharePage>;

function toItem(record: ShareRecord): ShareListItem {
  return {
    shareId: record.share_id,
    name: record.title,
    kind: record.type,
    status: record.status,
    sharedAt: Date.parse(record.created_at),
    expiresAt: record.expires_at,
    revokedAt: record.revoked_at ?? null,
    shareUrl: record.share_url,
  };
}

/**
 * Loads a page of the list. If one record is invalid, the whole page fails: a share that is missing from the list
 * couldn't be withdrawn.
 */
export const listShares: ShareListService = async ({ kind, limit, offset }, signal) => {
  const answer = await apiFetch(routePath("listShares", { query: { type: kind, limit, offset } }), { signal });
  const body: unknown = await answer.json().catch(() => undefined);
  if (!answer.ok) throw toShareError(answer.status, body);
  const list = ShareListSchema.safeParse(body).data;
  if (!list) throw new Error(t.badList());
  const items = list.data.map(toItem).filter(({ status }) => !HIDDEN.includes(status));
  return { items, total: list.total, receivedCount: list.data.length };
};

/**
 * Sorts shares, the latest first, and removes duplicates. They occur when a share moves to the next page while the list
 * is being loaded.
 */
function normalized(items: readonly ShareListItem[]): ShareListItem[] {
  const byId = new Map(items.map((item) => [item.shareId, item]));
  return [...byId.values()].sort((one, other) => (other.sharedAt || 0) - (one.sharedAt || 0));
}

interface Collection {
  readonly service: ShareListService;
  readonly kind: ShareKind;
  readonly offset: number;
  readonly signal: AbortSignal;
  /** The shares that are shown already. */
  readonly seed: readonly ShareListItem[];
  /** Returns false when another list was requested meanwhile. */
  readonly isCurrent: () => boolean;
}

interface Collected {
  readonly items: readonly ShareListItem[];
  /** The offset of the next page, if there is one. */
  readonly nextOffset: number | undefined;
}

/** Loads pages until there is something to show. */
export async function collectSharePage(collection: Collection): Promise<Collected | undefined> {
  const { service, kind, signal, seed, isCurrent } = collection;
  let { offset } = collection;
  let items = offset === 0 ? [] : [...seed];
  for (let extraPages = 0; ; extraPages++) {
    const page = await service({ kind, limit: PAGE_SIZE, offset }, signal);
    if (!isCurrent()) return undefined;
    items = normalized([...items, ...page.items]);
    const nextOffset = page.receivedCount === PAGE_SIZE ? offset + PAGE_SIZE : undefined;
    if (items.length > 0 || nextOffset === undefined || extraPages >= MAX_EXTRA_PAGES) return { items, nextOffset };
    offset = nextOffset;
  }
}

export async function revokeShare(id: string): Promise<void> {
  const { method } = ROUTES.revokeShare;
  const answer = await apiFetch(routePath("revokeShare", { params: { id } }), { method });
  if (!answer.ok) throw toShareError(answer.status, await answer.json().catch(() => undefined));
}
