import type { WishStatusChange } from "../../../shared/conversation/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";
import { type StatusResult, updateWishStatus } from "./wish-actions.ts";
import type { WishRecord } from "./wish-record.ts";

/** Changes the status of a wish, and returns what has changed, if anything has. */
export async function applyWishStatusChange(
  { id, status }: WishRecord,
  change: WishStatusChange,
): Promise<StatusResult | undefined> {
  if (change.status === status) return undefined;
  try {
    const result = await updateWishStatus(id, change);
    toast(t.statusChanged(), { tone: "success", title: t.statusChangedTitle(), duration: 3000 });
    return result;
  } catch (error) {
    console.warn("Failed to update status:", error);
    reportErrorToast(error, { fallbackTitle: t.statusFailed(), fallbackMessage: t.tryLater() });
    return undefined;
  }
}
