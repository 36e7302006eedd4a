import { type KeyboardEvent, useState } from "react";
import { clamp } from "../../../shared/index.ts";
import {
  Dialog,
  Field,
  NumberField,
  PopupCommand,
  type PopupContent,
  type RibbonItem,
  showDialog,
} from "../../ui-kit/index.ts";
import { insertContent } from "../arrange/index.ts";
import {
  api,
  type EditorCommand,
  type EditorState,
  editor,
  holdingKeys,
  ON_SLIDE,
  reportFailure,
  setStatus,
} from "../editor/index.ts";
import { beginTextEditing } from "../text/index.ts";
import styles from "./tables.module.css";
import { t } from "./texts.ts";

interface Size {
  readonly rows: number;
  readonly cols: number;
}

const PICKER: Size = { rows: 8, cols: 10 };
const MAX_TRACKS = 100;
const MAX_WIDTH_PX = 760;
const ROW_HEIGHT_PX = 44;

const insertTable = (size: Size) => holdingKeys(() => addTable(size), "text");

async function addTable({ rows, cols }: Size): Promise<void> {
  const added = await insertContent(
    ({ wPx, hPx }, isPlaceholder) => ({
      wPx: isPlaceholder ? wPx : Math.min(0.7 * wPx, MAX_WIDTH_PX),
      hPx: Math.min(isPlaceholder ? hPx : 0.6 * hPx, rows * ROW_HEIGHT_PX),
    }),
    (slideIndex, frame) => api.addTable({ slideIndex, rows, cols, ...frame }),
  );
  if (!added) return;
  beginTextEditing({ sourceId: added.sourceId, row: 0, col: 0 });
  editor.setState({ ribbonTab: "table" });
  setStatus(t.appStatusTableInserted({ rows, cols }));
}

function SizeDialog({ close }: { readonly close: (size?: Size) => void }) {
  const [size, setSize] = useState<Size>({ rows: 3, cols: 4 });
  const field = (of: keyof Size, label: string) => (
    <Field label={label} layout="row">
      <NumberField
        value={size[of]}
        min={1}
        max={MAX_TRACKS}
        decimals={0}
        onChange={(count) => setSize((before) => ({ ...before, [of]: count }))}
      />
    </Field>
  );
  return (
    <Dialog title={t.insertTable()} width={320} onClose={() => close()} onSubmit={() => close(size)}>
      {field("rows", t.rowCount())}
      {field("cols", t.columnCount())}
    </Dialog>
  );
}

const insertBySize: EditorCommand = {
  id: "tables.insert",
  label: t.insertOther,
  icon: "table",
  async run() {
    const size = await showDialog<Size | undefined>((close) => <SizeDialog close={close} />);
    if (size) await insertTable(size);
  },
};

const SIZES: readonly Size[] = Array.from({ length: PICKER.rows * PICKER.cols }, (_, index) => ({
  rows: Math.floor(index / PICKER.cols) + 1,
  cols: (index % PICKER.cols) + 1,
}));

const STEPS: Readonly<Record<string, Size>> = {
  ArrowUp: { rows: -1, cols: 0 },
  ArrowDown: { rows: 1, cols: 0 },
  ArrowLeft: { rows: 0, cols: -1 },
  ArrowRight: { rows: 0, cols: 1 },
};

const SizePicker: PopupContent = ({ close }) => {
  const [shown, setShown] = useState<Size>({ rows: 1, cols: 1 });
  function step(event: KeyboardEvent<HTMLElement>): void {
    const by = STEPS[event.key];
    if (!by) return;
    event.preventDefault();
    const [rows, cols] = [clamp(shown.rows + by.rows, 1, PICKER.rows), clamp(shown.cols + by.cols, 1, PICKER.cols)];
    event.currentTarget.querySelectorAll("button")[(rows - 1) * PICKER.cols + cols - 1]?.focus();
  }
  return (
    <>
      <div className={styles.pickerTitle}>{t.tableOf({ ...shown })}</div>
      <div role="listbox" aria-label={t.insertTable()} className={styles.picker} onKeyDown={step}>
        {SIZES.map((size) => (
          <button
            key={`${size.rows}/${size.cols}`}
            type="button"
            role="option"
            aria-label={t.tableOf({ ...size })}
            aria-selected={size.rows === shown.rows && size.cols === shown.cols}
            tabIndex={size.rows === shown.rows && size.cols === shown.cols ? 0 : -1}
            data-covered={size.rows <= shown.rows && size.cols <= shown.cols}
            onPointerEnter={(event) => event.currentTarget.focus()}
            onFocus={() => setShown(size)}
            onClick={() => {
              close();
              insertTable(size).catch(reportFailure);
            }}
          />
        ))}
      </div>
      <PopupCommand command={insertBySize} close={close} />
    </>
  );
};

export const insertTableMenu: RibbonItem<EditorState> = {
  kind: "menu",
  label: t.table,
  icon: "table",
  ...ON_SLIDE,
  popup: SizePicker,
};
