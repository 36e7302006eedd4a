import { useState } from "react";
import { Dialog, Field, RadioGroup, TextInput } from "../../../ui-kit/index.ts";
import { t } from "./messages.ts";

const DELIMITERS = ["comma", "tab", "semicolon", "space", "other"] as const;

interface TextToColumnsDialogProps {
  readonly onCommand: (command: string) => void;
  readonly onClose: () => void;
}

export function TextToColumnsDialog({ onCommand, onClose }: TextToColumnsDialogProps) {
  const [delimiter, setDelimiter] = useState<(typeof DELIMITERS)[number]>("comma");
  const [other, setOther] = useState("");
  function submit() {
    onCommand(`text-to-columns:${delimiter === "other" ? `custom=${other}` : delimiter}`);
    onClose();
  }
  return (
    <Dialog
      title={t.textToColumns()}
      width={360}
      closesOnBackdrop
      onClose={onClose}
      onSubmit={submit}
      submitDisabled={delimiter === "other" && other === ""}
    >
      <Field label={t.delimiter()}>
        <RadioGroup
          value={delimiter}
          options={DELIMITERS.map((value) => ({ value, label: t[value]() }))}
          onChange={setDelimiter}
        />
      </Field>
      {delimiter === "other" && (
        <TextInput autoFocus label={t.otherDelimiter()} maxLength={1} value={other} onValueChange={setOther} />
      )}
    </Dialog>
  );
}
