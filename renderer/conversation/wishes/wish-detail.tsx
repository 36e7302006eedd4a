import { useState } from "react";
import { WISH_STATUSES, type WishStatusChange } from "../../../shared/conversation/index.ts";
import { ImagePreviewDialog } from "../../rich-content/index.ts";
import { Button, Dialog, Select } from "../../ui-kit/index.ts";
import { AlertBar } from "../notices/index.ts";
import { NotLoaded } from "../screen-kit/index.ts";
import { applyWishStatusChange } from "./status-change.ts";
import { t } from "./texts.ts";
import { useWishDetail } from "./use-wish-detail.ts";
import type { BoostResult, StatusResult } from "./wish-actions.ts";
import { RejectWishDialog } from "./wish-dialogs.tsx";
import { BoostButton, WishStatusTag } from "./wish-grid.tsx";
import { WishImageThumb } from "./wish-pictures.tsx";
import type { WishRecord } from "./wish-record.ts";
import { wishTime } from "./wish-time.ts";
import styles from "./wishes.module.css";

interface WishDetailProps {
  readonly wishId: string;
  readonly title: string;
  readonly isAdmin: boolean;
  readonly onClose: () => void;
  readonly onEdit: (wish: WishRecord) => void;
  readonly onDelete: (wish: WishRecord) => void;
  /** Votes for a wish. Returns the new count, or nothing if that has failed. */
  readonly onBoost: (wish: WishRecord) => Promise<BoostResult | undefined>;
  readonly onStatusChange: (wishId: string, result: StatusResult) => void;
}

export function WishDetail({ wishId, title, isAdmin, onClose, ...actions }: WishDetailProps) {
  const { wish, isLoading, refresh, updateBoostState, updateStatusState } = useWishDetail(wishId);
  const [shownPicture, setShownPicture] = useState<{ readonly url: string; readonly alt: string }>();
  async function boost(boosted: WishRecord) {
    const result = await actions.onBoost(boosted);
    if (result) updateBoostState(result);
  }
  return (
    <Dialog
      title={wish?.title ?? title}
      width={640}
      closesOnBackdrop
      onClose={onClose}
      footer={
        wish && (
          <>
            <span className={styles.boostRoom}>
              <BoostButton wish={wish} onBoost={() => boost(wish)} />
            </span>
            {(wish.createdByMe || isAdmin) && <Button onClick={() => actions.onDelete(wish)}>{t.delete()}</Button>}
            {wish.createdByMe && <Button onClick={() => actions.onEdit(wish)}>{t.edit()}</Button>}
          </>
        )
      }
    >
      {wish ? (
        <div className={styles.detail}>
          <div className={styles.facts}>
            <span>{[wish.typeName, wish.authorName].filter(Boolean).join(" · ")}</span>
            <span>{t.createdAt({ time: wishTime(wish.createdAt) })}</span>
            {wish.updatedAt && <span>{t.updatedAt({ time: wishTime(wish.updatedAt) })}</span>}
            <span className={styles.status}>
              {isAdmin ? (
                <StatusChooser
                  wish={wish}
                  onChange={(result) => {
                    updateStatusState(result);
                    actions.onStatusChange(wish.id, result);
                  }}
                />
              ) : (
                <WishStatusTag wish={wish} />
              )}
            </span>
          </div>
          {wish.rejectReason && (
            <AlertBar mode="warning">
              {t.rejectReason()}：{wish.rejectReason}
            </AlertBar>
          )}
          <p>{wish.description}</p>
          {wish.images.length > 0 && (
            <div className={styles.pictures}>
              {wish.images.map(({ id }, at) => {
                const alt = t.picture({ n: at + 1 });
                return (
                  <WishImageThumb
                    key={id}
                    wishId={wish.id}
                    imageId={id}
                    alt={alt}
                    onImageClick={(url) => setShownPicture({ url, alt })}
                  />
                );
              })}
            </div>
          )}
        </div>
      ) : (
        <NotLoaded status={isLoading ? "loading" : "failed"} failure={t.detailFailed()} load={refresh} />
      )}
      {shownPicture && <ImagePreviewDialog {...shownPicture} onClose={() => setShownPicture(undefined)} />}
    </Dialog>
  );
}

interface StatusChooserProps {
  readonly wish: WishRecord;
  readonly onChange: (result: StatusResult) => void;
}

function StatusChooser({ wish, onChange }: StatusChooserProps) {
  const [isRejecting, setRejecting] = useState(false);
  const [isChanging, setChanging] = useState(false);
  async function apply(change: WishStatusChange) {
    setChanging(true);
    const result = await applyWishStatusChange(wish, change);
    setChanging(false);
    if (result) onChange(result);
  }
  return (
    <>
      <Select
        label={t.changeStatus()}
        width={120}
        disabled={isChanging}
        value={wish.status}
        options={WISH_STATUSES.map((value) => ({ value, label: t[value]() }))}
        onChange={(status) => {
          if (status === "rejected" && wish.status !== status) setRejecting(true);
          else void apply({ status });
        }}
      />
      <RejectWishDialog
        open={isRejecting}
        onClose={() => setRejecting(false)}
        onConfirm={(rejectReason) => {
          setRejecting(false);
          void apply({ status: "rejected", rejectReason });
        }}
      />
    </>
  );
}
