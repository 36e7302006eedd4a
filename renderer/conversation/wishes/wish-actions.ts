/** The actions on wishes. Each throws if it fails. */
import type { WishBoost, WishChange, WishDraft, WishStatusChange } from "../../../shared/conversation/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { t } from "./texts.ts";
import { decodeWishEntities, type WishRecord } from "./wish-record.ts";

export async function createWish(body: WishDraft): Promise<void> {
  await callBackend("createWish", { body });
}

export async function editWish(id: string, body: WishChange): Promise<void> {
  await callBackend("editWish", { params: { id }, body });
}

export async function deleteWish(id: string): Promise<void> {
  await callBackend("deleteWish", { params: { id } });
}

export type StatusResult = Pick<WishRecord, "status" | "rejectReason"> & {
  readonly statusName: string | undefined;
  readonly updatedAt: string | undefined;
};

export async function updateWishStatus(id: string, change: WishStatusChange): Promise<StatusResult> {
  const answer = await callBackend("changeWishStatus", { params: { id }, body: change });
  return {
    status: answer.status ?? change.status,
    statusName: answer.status_name,
    rejectReason: decodeWishEntities(answer.reject_reason) || change.rejectReason || null,
    updatedAt: answer.updated_at ?? undefined,
  };
}

export interface BoostResult {
  readonly boosted: boolean;
  readonly boostCount: number | undefined;
}

export async function boostWish(id: string, { action }: WishBoost): Promise<BoostResult> {
  const answer = await callBackend("boostWish", { params: { id }, body: { action } });
  return { boosted: answer.boosted ?? action === "boost", boostCount: answer.boost_count ?? answer.boostCount };
}

/** Updates the page's copy of a wish from the answer to a vote, without loading the wish again. */
export function withBoost(wish: WishRecord, { boosted, boostCount }: BoostResult): WishRecord {
  return { ...wish, boostedByMe: boosted, boostCount: boostCount ?? wish.boostCount };
}

export function withStatus(
  wish: WishRecord,
  { status, statusName, rejectReason, updatedAt }: StatusResult,
): WishRecord {
  return {
    ...wish,
    status,
    rejectReason,
    // The name of the old status would be wrong now.
    statusName: statusName || t[status](),
    updatedAt: updatedAt || wish.updatedAt,
  };
}
