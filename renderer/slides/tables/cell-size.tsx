import { sumOf } from "../../../shared/index.ts";
import { Field, NumberField, type RibbonGroup } from "../../ui-kit/index.ts";
import { type EditorCommand, type EditorState, editor, reportFailure, useEditor } from "../editor/index.ts";
import { cmToPx, pxToCm } from "../format/index.ts";
import { editTable, onTable, type TableTarget, targetOf, wholeRange, withTarget } from "./selected-table.ts";
import styles from "./tables.module.css";
import { t } from "./texts.ts";
import { type Axis, endsOf, resizing, sizesOf, tracksIn } from "./tracks.ts";

const SAME_SIZE_PX = 0.1;

function sizesIn({ table, range }: TableTarget, axis: Axis): number[] {
  const [first, last] = endsOf(range, axis);
  return sizesOf(table, axis).slice(first, last + 1);
}

function setSizes({ table, range }: TableTarget, axis: Axis, px: number): Promise<unknown> {
  const edits = tracksIn(range, axis).map((index) => resizing(axis, index, px));
  return editTable(table, edits);
}

function SizeField({ axis }: { readonly axis: Axis }) {
  const disabled = useEditor((state) => !targetOf(state));
  const cm = useEditor((state) => {
    const target = targetOf(state);
    const [first, ...others] = target ? sizesIn(target, axis) : [];
    return first !== undefined && others.every((px) => Math.abs(px - first) < SAME_SIZE_PX) ? pxToCm(first) : null;
  });
  function resize(value: number): void {
    const target = targetOf(editor.getState());
    if (target) setSizes(target, axis, cmToPx(value)).catch(reportFailure);
  }
  return (
    <Field label={axis === "row" ? t.rowHeight() : t.columnWidth()} layout="row">
      <NumberField
        value={cm}
        min={0.3}
        max={140}
        step={0.1}
        unit={t.cm()}
        width={104}
        disabled={disabled}
        onChange={resize}
      />
    </Field>
  );
}

function SizeFields() {
  return (
    <div className={styles.sizeFields}>
      <SizeField axis="row" />
      <SizeField axis="col" />
    </div>
  );
}

/** Makes the active rows or columns equally large. If only one is active, all of them are meant. */
function distribute(name: "distributeRows" | "distributeColumns", axis: Axis): EditorCommand {
  return {
    id: `tables.${name}`,
    label: t[name],
    icon: axis === "row" ? "distributeVertically" : "distributeHorizontally",
    ...onTable(({ table }) => (sizesOf(table, axis).length > 1 ? undefined : t.chooseSeveral())),
    run: withTarget((active) => {
      const target = sizesIn(active, axis).length > 1 ? active : { ...active, range: wholeRange(active.table) };
      const sizes = sizesIn(target, axis);
      return setSizes(target, axis, sumOf(sizes) / sizes.length);
    }),
  };
}

export const CELL_SIZE_GROUP: RibbonGroup<EditorState> = {
  id: "cellSize",
  label: t.cellSize,
  icon: "resize",
  items: [
    { kind: "custom", component: SizeFields },
    { kind: "rows", rows: [[distribute("distributeRows", "row")], [distribute("distributeColumns", "col")]] },
  ],
};
