import { Field, type RibbonGroup } from "../../../ui-kit/index.ts";
import type { EditorState } from "../../editor/index.ts";
import styles from "../format.module.css";
import { openSizeOptions } from "../pane-state.ts";
import { LengthField } from "../size-field.tsx";
import { t } from "../texts.ts";

const FIELD_WIDTH = 104;

function SizeFields() {
  return (
    <div className={styles.sizeFields}>
      <Field label={t.height()} layout="row">
        <LengthField of="h" width={FIELD_WIDTH} />
      </Field>
      <Field label={t.width()} layout="row">
        <LengthField of="w" width={FIELD_WIDTH} />
      </Field>
    </div>
  );
}

export const SIZE_GROUP: RibbonGroup<EditorState> = {
  id: "size",
  label: t.size,
  icon: "resize",
  launcher: openSizeOptions,
  items: [{ kind: "custom", component: SizeFields }],
};
