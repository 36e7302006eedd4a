import { useState } from "react";
import { Button, Dialog, Field, TextInput } from "../../../ui-kit/index.ts";
import { t } from "./messages.ts";

interface LinkDialogProps {
  readonly currentTarget: string | null;
  readonly onCommand: (command: string) => void;
  readonly onClose: () => void;
}

export function LinkDialog({ currentTarget, onCommand, onClose }: LinkDialogProps) {
  const [target, setTarget] = useState(currentTarget ?? "");
  function send(command: string) {
    onCommand(command);
    onClose();
  }
  return (
    <Dialog
      title={currentTarget === null ? t.appInsertLinkTitle() : t.appEditLinkTitle()}
      width={420}
      closesOnBackdrop
      onClose={onClose}
      onSubmit={() => send(`link-set:${encodeURIComponent(target)}`)}
      submitDisabled={!target.trim()}
      footer={currentTarget !== null && <Button onClick={() => send("link-remove")}>{t.appRemoveLink()}</Button>}
    >
      <Field label={t.appLinkAddressLabel()}>
        <TextInput
          autoFocus
          spellCheck={false}
          value={target}
          placeholder={t.appLinkPlaceholder()}
          onValueChange={setTarget}
        />
      </Field>
    </Dialog>
  );
}
