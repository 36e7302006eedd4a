import { useState } from "react";
import { Checkbox, Dialog } from "../../../ui-kit/index.ts";
import { t } from "./messages.ts";

interface RemoveDuplicatesDialogProps {
  readonly onCommand: (command: string) => void;
  readonly onClose: () => void;
}

export function RemoveDuplicatesDialog({ onCommand, onClose }: RemoveDuplicatesDialogProps) {
  const [hasHeaders, setHasHeaders] = useState(true);
  function submit() {
    onCommand(`remove-duplicates:${hasHeaders ? 1 : 0}`);
    onClose();
  }
  return (
    <Dialog
      title={t.appRemoveDuplicates()}
      description={t.appRemoveDuplicatesNote()}
      width={400}
      closesOnBackdrop
      onClose={onClose}
      onSubmit={submit}
    >
      <Checkbox label={t.appMyDataHasHeaders()} checked={hasHeaders} onChange={setHasHeaders} />
    </Dialog>
  );
}
