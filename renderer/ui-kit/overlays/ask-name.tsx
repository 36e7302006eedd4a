import { useState } from "react";
import { Field } from "../controls/field.tsx";
import { TextInput } from "../controls/text-input.tsx";
import { Dialog } from "./dialog.tsx";
import { showDialog } from "./dialog-host.tsx";

interface NameQuestion {
  readonly title: string;
  readonly label: string;
  readonly initial: string;
  readonly maxLength: number;
}

function NameDialog({ title, label, initial, maxLength, close }: NameQuestion & { close(name: string | null): void }) {
  const [name, setName] = useState(initial);
  return (
    <Dialog
      title={title}
      width={360}
      submitDisabled={!name.trim()}
      onSubmit={() => close(name.trim())}
      onClose={() => close(null)}
    >
      <Field label={label}>
        <TextInput
          value={name}
          maxLength={maxLength}
          onValueChange={setName}
          onFocus={(event) => event.target.select()}
        />
      </Field>
    </Dialog>
  );
}

/** Asks for a name. Null if the person cancels. */
export function askName(question: NameQuestion): Promise<string | null> {
  return showDialog((close) => <NameDialog {...question} close={close} />);
}
