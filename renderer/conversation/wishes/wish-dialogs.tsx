/** The questions before a wish is deleted or rejected. */
import { useState } from "react";
import { Dialog, Field, MaskIcon, TextArea } from "../../ui-kit/index.ts";
import { t } from "./texts.ts";
import type { WishRecord } from "./wish-record.ts";
import styles from "./wishes.module.css";

const REASON_MAX_LENGTH = 200;

interface DeleteWishDialogProps {
  readonly open: boolean;
  readonly wish: WishRecord | undefined;
  readonly onClose: () => void;
  readonly onConfirm: (wish: WishRecord) => void;
}

export function DeleteWishDialog({ open, wish, onClose, onConfirm }: DeleteWishDialogProps) {
  if (!open || !wish) return null;
  function confirm(confirmed: WishRecord) {
    onConfirm(confirmed);
    onClose();
  }
  return (
    <Dialog
      role="alertdialog"
      width={400}
      danger
      title={t.deleteTitle()}
      submitLabel={t.confirm()}
      cancelLabel={t.cancel()}
      onSubmit={() => confirm(wish)}
      onClose={onClose}
    >
      <div>{t.deleteText()}</div>
      <div className={styles.doomed}>
        <MaskIcon src="/icons/wish-wall/point.svg" size={12} />
        {wish.title}
      </div>
    </Dialog>
  );
}

interface RejectWishDialogProps {
  readonly open: boolean;
  readonly onClose: () => void;
  readonly onConfirm: (reason: string) => void;
}

export function RejectWishDialog({ open, ...rest }: RejectWishDialogProps) {
  // The form is unmounted with the dialog, which clears the reason.
  return open && <RejectForm {...rest} />;
}

function RejectForm({ onClose, onConfirm }: Omit<RejectWishDialogProps, "open">) {
  const [reason, setReason] = useState("");
  return (
    <Dialog
      width={400}
      title={t.reject()}
      submitLabel={t.confirm()}
      cancelLabel={t.cancel()}
      submitDisabled={!reason.trim()}
      onSubmit={() => onConfirm(reason.trim())}
      onClose={onClose}
    >
      <Field label={t.rejectReason()} hint={`${reason.length}/${REASON_MAX_LENGTH}`}>
        <TextArea
          rows={4}
          placeholder={t.rejectHint()}
          value={reason}
          onValueChange={(text) => setReason(text.slice(0, REASON_MAX_LENGTH))}
        />
      </Field>
    </Dialog>
  );
}
