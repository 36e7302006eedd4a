import { useState } from "react";
import type { ParagraphPatch } from "../../../../pptx-runtime/contract/index.ts";
import { Dialog, Field, NumberField } from "../../../ui-kit/index.ts";
import type { TextSummary } from "../model/formatting.ts";
import { t } from "./texts.ts";

/** The largest space that the file format allows. */
const MAX_SPACE_PT = 1584;

interface SpacingDialogProps {
  readonly present: TextSummary;
  /** Closes the dialog. `patch` contains the entered values, if any. */
  readonly close: (patch?: ParagraphPatch) => void;
}

export function SpacingDialog({ present, close }: SpacingDialogProps) {
  const [patch, setPatch] = useState<ParagraphPatch>({});
  const { lineSpacingPct, spaceBeforePt, spaceAfterPt } = { ...present, ...patch };
  const change = (changes: ParagraphPatch) => setPatch({ ...patch, ...changes });
  const space = { min: 0, max: MAX_SPACE_PT, step: 6, decimals: 1, unit: t.points() };
  return (
    <Dialog
      title={t.spacing()}
      width={320}
      onClose={() => close()}
      onSubmit={() => close(Object.keys(patch).length > 0 ? patch : undefined)}
    >
      <Field label={t.lineSpacing()}>
        <NumberField
          value={lineSpacingPct === undefined ? null : lineSpacingPct / 100}
          min={0.1}
          max={9.99}
          step={0.1}
          decimals={2}
          unit={t.times()}
          onChange={(times) => change({ lineSpacingPct: Math.round(times * 100) })}
        />
      </Field>
      <Field label={t.before()}>
        <NumberField
          {...space}
          value={spaceBeforePt ?? null}
          onChange={(points) => change({ spaceBeforePt: points })}
        />
      </Field>
      <Field label={t.after()}>
        <NumberField {...space} value={spaceAfterPt ?? null} onChange={(points) => change({ spaceAfterPt: points })} />
      </Field>
    </Dialog>
  );
}
