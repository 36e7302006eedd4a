import { useState } from "react";
import { errorMessage } from "../../../../shared/index.ts";
import { Checkbox, Dialog, Field, Select, TextArea } from "../../../ui-kit/index.ts";
import { CONSOLIDATE_FUNCTIONS, type ConsolidateFunction } from "./by-labels.ts";
import type { ConsolidateRequest } from "./consolidate.ts";
import { t } from "./messages.ts";

interface ConsolidateDialogProps {
  readonly destination: string;
  readonly consolidate: (request: ConsolidateRequest) => Promise<void>;
  readonly onClose: () => void;
}

export function ConsolidateDialog({ destination, consolidate, onClose }: ConsolidateDialogProps) {
  const [name, setName] = useState<ConsolidateFunction>("sum");
  const [text, setText] = useState("");
  const [byLabels, setByLabels] = useState(true);
  const [error, setError] = useState<string>();
  const ranges = text.split(/[\n;]/).flatMap((line) => line.trim() || []);
  async function submit() {
    try {
      await consolidate({ function: name, ranges, byLabels });
      onClose();
    } catch (failure) {
      setError(errorMessage(failure));
    }
  }
  return (
    <Dialog
      title={t.title()}
      description={t.destination({ cell: destination })}
      width={420}
      onClose={onClose}
      onSubmit={() => void submit()}
      submitDisabled={ranges.length === 0}
    >
      <Field label={t.function()}>
        <Select
          value={name}
          options={CONSOLIDATE_FUNCTIONS.map((value) => ({ value, label: t[value]() }))}
          onChange={setName}
        />
      </Field>
      <Field label={t.ranges()} hint={t.rangesHint()} error={error}>
        <TextArea
          autoFocus
          rows={4}
          spellCheck={false}
          value={text}
          onValueChange={(next) => {
            setText(next);
            setError(undefined);
          }}
        />
      </Field>
      <Checkbox label={t.byLabels()} checked={byLabels} onChange={setByLabels} />
    </Dialog>
  );
}
