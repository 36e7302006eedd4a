/** The table's header and bands, and the shading and borders of its cells. */
import type { SlidesArg } from "../../../pptx-runtime/contract/index.ts";
import type { PopupContent, RibbonItem } from "../../ui-kit/index.ts";
import { activeCells, api, type EditorCommand, type EditorState, editor, reportFailure } from "../editor/index.ts";
import { LINE_WIDTHS_PT, ThemeColorPicker } from "../format/index.ts";
import { editTable, onTable, selectedTable, targetOf, withTarget } from "./selected-table.ts";
import { t } from "./texts.ts";
import { tracksIn } from "./tracks.ts";

type Look = Omit<SlidesArg<"editTableStyle">, "slideIndex" | "sourceId">;

function formatCells(look: Look): Promise<unknown> {
  const target = targetOf(editor.getState());
  if (!target) return Promise.resolve();
  const { table, range, isWhole } = target;
  const cells = () => tracksIn(range, "row").flatMap((row) => tracksIn(range, "col").map((col) => ({ row, col })));
  return editTable(table, [
    (address) => api.editTableStyle({ ...address, ...look, ...(!isWhole && { cells: cells() }) }),
  ]);
}

export const STYLE_FLAGS = (["firstRow", "bandRow"] as const).map(
  (flag): EditorCommand => ({
    id: `tables.${flag}`,
    label: t[flag],
    icon: flag === "firstRow" ? "heading" : "tableRows",
    ...onTable(),
    checked: (state) => selectedTable(state)?.styleFlags?.[flag] ?? false,
    run: withTarget(({ table }) =>
      editTable(table, [(address) => api.editTableStyle({ ...address, [flag]: !table.styleFlags?.[flag] })]),
    ),
  }),
);

function shadingOf(state: EditorState): string | undefined {
  const table = selectedTable(state);
  const fill = table && activeCells(state, table)[0]?.fill;
  return fill?.kind === "solid" ? fill.color : undefined;
}

const ShadingPopup: PopupContent = ({ close }) => {
  function shade(shadingColor: string): void {
    close();
    formatCells({ shadingColor }).catch(reportFailure);
  }
  return (
    <ThemeColorPicker
      value={shadingOf(editor.getState())}
      noneLabel={t.noFill()}
      onPick={({ color }) => shade(color)}
      onNone={() => shade("none")}
    />
  );
};

/** The colour and weight that were last picked for borders. */
let pen = { borderColor: "#000000", borderWidthPt: 1 };

function drawBorders(change?: Partial<typeof pen>): Promise<unknown> {
  pen = { ...pen, ...change };
  return formatCells({ borderPreset: "all", ...pen });
}

const PenColorPopup: PopupContent = ({ close }) => (
  <ThemeColorPicker
    value={pen.borderColor}
    onPick={({ color }) => {
      close();
      drawBorders({ borderColor: color }).catch(reportFailure);
    }}
  />
);

const WEIGHTS = LINE_WIDTHS_PT.map(
  (borderWidthPt): EditorCommand => ({
    id: `tables.weight.${borderWidthPt}`,
    label: () => t.points({ n: borderWidthPt }),
    checked: () => pen.borderWidthPt === borderWidthPt,
    run: () => drawBorders({ borderWidthPt }),
  }),
);

export const PAINT_MENUS: readonly RibbonItem<EditorState>[] = [
  { kind: "menu", label: t.shading, icon: "fill", ...onTable(), swatch: shadingOf, popup: ShadingPopup },
  {
    kind: "menu",
    label: t.borders,
    icon: "borders",
    ...onTable(),
    items: [
      { id: "tables.allBorders", label: t.allBorders, icon: "grid", run: () => drawBorders() },
      { id: "tables.noBorders", label: t.noBorders, icon: "none", run: () => formatCells({ borderPreset: "none" }) },
      "separator",
      { kind: "submenu", label: t.borderWeight, icon: "lineWeight", items: WEIGHTS },
    ],
  },
  {
    kind: "menu",
    label: t.borderColor,
    icon: "stroke",
    ...onTable(),
    swatch: () => pen.borderColor,
    popup: PenColorPopup,
  },
];
