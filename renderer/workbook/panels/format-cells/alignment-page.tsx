import { Checkbox, Field, NumberField } from "../../../ui-kit/index.ts";
import { boxState, ChoiceField, onOff } from "./choice-field.tsx";
import type { FormPageProps } from "./format-cells-dialog.tsx";
import { t } from "./messages.ts";
import { ROTATIONS } from "./rotations.ts";

const HORIZONTAL = ["left", "center", "right", "justify", "distributed"] as const;
const VERTICAL = ["top", "middle", "bottom"] as const;

export function AlignmentPage({ form, change }: FormPageProps) {
  return (
    <>
      <ChoiceField
        label={t.horizontal()}
        value={form.hAlign}
        options={HORIZONTAL.map((value) => ({ value, label: t[value]() }))}
        onChange={(hAlign) => change({ hAlign })}
      />
      <Field label={t.indent()} layout="row">
        <NumberField
          width={72}
          min={0}
          max={250}
          decimals={0}
          value={Number(form.indent) || 0}
          onChange={(indent) => change({ indent: String(indent) })}
        />
      </Field>
      <ChoiceField
        label={t.vertical()}
        value={form.vAlign}
        options={VERTICAL.map((value) => ({ value, label: t[value]() }))}
        onChange={(vAlign) => change({ vAlign })}
      />
      <ChoiceField
        label={t.orientation()}
        value={form.rotation}
        options={ROTATIONS.map(({ value, label }) => ({ value, label: label() }))}
        onChange={(rotation) => change({ rotation })}
      />
      <Checkbox
        label={t.wrap()}
        {...boxState(form.wrapText)}
        onChange={(wrapped) => change({ wrapText: onOff(wrapped) })}
      />
    </>
  );
}
