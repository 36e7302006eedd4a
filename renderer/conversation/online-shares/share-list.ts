/** What the person has put online, as the cloud lists it. */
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
/** One press asks for no more pages than this, even when all on them is hidden. */
const MOST_EXTRA_PAGES = 5;
const HIDDEN: readonly ShareStatus[] = ["deleted"];

export interface ShareListItem {
  readonly shareId: string;
  readonly name: string;
  readonly kind: ShareKind;
  readonly status: ShareStatus;
  /** Not a number where the cloud gave no date. */
  readonly sharedAt: number;
  readonly expiresAt: string;
  readonly revokedAt: string | null;
  readonly shareUrl: string;
}

interface SharePage {
  readonly items: readonly ShareListItem[];
  readonly total: number;
  /** With those that are hidden. */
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

/** One bad record spoils the page: a share that is missing from the list could not be taken back. */
export const listShares: ShareListService = async ({ kind, limit, offset }, signal) => {
  const answer = await apiFetch(routePath("listShares", { query: { type: kind, limit, offset } }), { signal });
  const body: unknown = await answer.json().catch(() => undefined);
  if (!answer.ok) throw toShareError(answer.status, body);
  const list = ShareListSchema.safeParse(body).data;
  if (!list) throw new Error(t.badList());
  const items = list.data.map(toItem).filter(({ status }) => !HIDDEN.includes(status));
  return { items, total: list.total, receivedCount: list.data.length };
};

/** The latest first. A share that moved to the next page while the list was read is shown once. */
function normalized(items: readonly ShareListItem[]): ShareListItem[] {
  const byId = new Map(items.map((item) => [item.shareId, item]));
  return [...byId.values()].sort((one, other) => (other.sharedAt || 0) - (one.sharedAt || 0));
}

interface Collection {
  readonly service: ShareListService;
  readonly kind: ShareKind;
  readonly offset: number;
  readonly signal: AbortSignal;
  /** What is shown already. */
  readonly seed: readonly ShareListItem[];
  /** False once another list is wanted. */
  readonly isCurrent: () => boolean;
}

interface Collected {
  readonly items: readonly ShareListItem[];
  /** Where the next page begins, if there is one. */
  readonly nextOffset: number | undefined;
}

/** As many pages as it takes until there is something to see. */
export async function collectSharePage(collection: Collection): Promise<Collected | undefined> {
  const { service, kind, signal, seed, isCurrent } = collection;
  let { offset } = collection;
  let items = offset === 0 ? [] : [...seed];
  for (let extraPages = 0; ; extraPages++) {
    const page = await service({ kind, limit: PAGE_SIZE, offset }, signal);
    if (!isCurrent()) return undefined;
    items = normalized([...items, ...page.items]);
    const nextOffset = page.receivedCount === PAGE_SIZE ? offset + PAGE_SIZE : undefined;
    if (items.length > 0 || nextOffset === undefined || extraPages >= MOST_EXTRA_PAGES) return { items, nextOffset };
    offset = nextOffset;
  }
}

export async function revokeShare(id: string): Promise<void> {
  const { method } = ROUTES.revokeShare;
  const answer = await apiFetch(routePath("revokeShare", { params: { id } }), { method });
  if (!answer.ok) throw toShareError(answer.status, await answer.json().catch(() => undefined));
}
