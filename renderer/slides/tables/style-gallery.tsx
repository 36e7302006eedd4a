import { defineMessages, type RibbonGallery } from "../../ui-kit/index.ts";
import { api, type EditorState } from "../editor/index.ts";
import { editTable, onTable, targetOf } from "./selected-table.ts";
import { t } from "./texts.ts";

interface ThumbnailColors {
  readonly header?: string;
  readonly band?: string;
  readonly rowLine?: string;
  /** The colour of the vertical lines, which the horizontal ones then have too. */
  readonly gridLine?: string;
  readonly outline?: string;
}

function TableStyleThumbnail({ header, band, rowLine, gridLine, outline = "#E3E3E3" }: ThumbnailColors) {
  const horizontal = gridLine ?? rowLine;
  return (
    <svg width={44} height={26} shapeRendering="crispEdges" aria-hidden="true">
      <rect width={44} height={26} fill="#FFFFFF" />
      {band && <path d="M0 6.5h44v6.5H0zM0 19.5h44V26H0z" fill={band} />}
      {header && <rect width={44} height={6.5} fill={header} />}
      {horizontal && <path d="M0 6.5h44M0 13h44M0 19.5h44" stroke={horizontal} />}
      {gridLine && <path d="M14.667 0v26M29.333 0v26" stroke={gridLine} />}
      <rect x={0.5} y={0.5} width={43} height={25} fill="none" stroke={outline} />
    </svg>
  );
}

const names = defineMessages({
  none: ["无样式", "No style"],
  lightGrid: ["浅色网格", "Light grid"],
  fullBorder: ["黑色网格", "Black grid"],
  noBorder: ["简约无框线", "Minimal"],
  zebraBlue: ["蓝色镶边", "Banded blue"],
  zebraGray: ["灰色镶边", "Banded gray"],
  headerDarkBlue: ["深蓝标题行", "Dark blue header"],
  headerOrange: ["橙色标题行", "Orange header"],
});

/** The styles by the names of the engine's presets. */
const STYLES: readonly [keyof typeof names, ThumbnailColors][] = [
  ["none", {}],
  ["lightGrid", { gridLine: "#BFBFBF", outline: "#BFBFBF" }],
  ["fullBorder", { gridLine: "#000000", outline: "#000000" }],
  ["noBorder", { band: "#F2F2F2" }],
  ["zebraBlue", { header: "#4472C4", band: "#D6E4F0" }],
  ["zebraGray", { header: "#595959", band: "#EDEDED" }],
  ["headerDarkBlue", { header: "#1F3864", rowLine: "#D9D9D9" }],
  ["headerOrange", { header: "#ED7D31", rowLine: "#D9D9D9" }],
];

const SECTIONS = [
  { items: STYLES.map(([id, colors]) => ({ id, label: names[id], preview: <TableStyleThumbnail {...colors} /> })) },
];

export const styleGallery: RibbonGallery<EditorState> = {
  kind: "gallery",
  label: t.styles,
  icon: "table",
  ...onTable(),
  inline: STYLES.length,
  columns: 4,
  itemWidth: 52,
  itemHeight: 32,
  sections: () => SECTIONS,
  pick(styleName, state) {
    const target = targetOf(state);
    return target && editTable(target.table, [(address) => api.editTableStyle({ ...address, styleName })]);
  },
};
