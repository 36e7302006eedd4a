/** The keys and value types of an op, checked before the op itself sees it. Misspelt keys are reported first. */
import { isOneOf, isRecord } from "../../../shared/index.ts";
import { isCjkFontFamily } from "../../file/index.ts";
import { isOpName, type OpName } from "../catalogue/op-docs.ts";
import { isFiniteNumber, isNonEmptyText, LEGEND_POSITIONS } from "../fields.ts";
import type { OpRecord } from "../op.ts";
import { CHART_PATCH_KEYS, SERIES_KEYS } from "../ops/charts/chart-fields.ts";
import { INTERNAL_OP_FIELDS, OP_SHARED_FIELDS, OP_TARGET_FIELDS, OP_TOP_LEVEL_FIELDS } from "./op-keys.ts";
import { Probe } from "./probe.ts";

const words = (list: string) => list.split(" ");
const RUN_KEYS = words(
  "text bold italic underline strike fontSize fontSizePt fontFamily eaFont color baseline outline field stressed srcRun srcPara link",
);
const PARAGRAPH_KEYS = words(
  "runs align rtl bullet bulletChar level lineSpacingPct spaceBeforePt spaceAfterPt srcPara",
);
const FONT_KEYS = words("fontFamily eaFont fontSizePt bold italic underline strike color");
const GRADIENT_KEYS = words("stops angle radial path fillTo");
const STROKE_KEYS = words("color widthEmu dash cap join compound gradient");
const BODY_KEYS = words("vert autofit insets wrap");
const INSET_KEYS = words("l t r b");
const FORMAT_KEYS = words(
  "align bullet bulletChar bulletHangEmu bulletSizePct bulletColor lineSpacingPct spaceBeforePt spaceAfterPt indentDelta",
);

const RULES: Partial<Record<OpName, (op: Probe) => void>> = {
  setText: (op) => paragraphs(op.at("paragraphs"), "edit"),
  setTableCell: (op) => paragraphs(op.at("paragraphs"), "creation"),
  setFont: (op) => font(op.at("font")),
  setFill: (op) => fill(op.at("fill")),
  setStroke: (op) => stroke(op.at("stroke")),
  setTransform: transform,
  setTextBodyProps: (op) => bodyProps(op.at("props")),
  setParagraphFormat: (op) => paragraphFormat(op.at("format")),
  addElement: newElement,
  addTable: newTable,
  addChart: newChart,
  setChart: (op) => chartPatch(op.at("patch")),
};

export function validateOpShape(sent: OpRecord, index: number): void {
  const name = isOpName(sent.op) ? sent.op : undefined;
  const fields = Object.entries(sent).filter(([field]) => !INTERNAL_OP_FIELDS.includes(field));
  const op = new Probe(sent.op, `ops[${index}]`, Object.fromEntries(fields));
  const ownFields = name && OP_TOP_LEVEL_FIELDS[name];
  if (ownFields) op.keys([...OP_SHARED_FIELDS, ...ownFields]);
  op.at("target").keys(OP_TARGET_FIELDS);
  if (name) RULES[name]?.(op);
}

/** Paragraphs for new text may carry any field of the document model, so only edited ones have their keys checked. */
function paragraphs(list: Probe, mode: "edit" | "creation"): void {
  for (const paragraph of list.items("[{runs:[{text:string,...}]}]")) {
    paragraph.record("{runs:[{text:string,...}]}");
    for (const run of paragraph.at("runs").items("[{text:string,...}]")) {
      run.record("{text:string,...}").at("text").text("string");
      run.optional("fontSize")?.finite("finite number in px");
      if (mode === "edit") run.keys(RUN_KEYS);
      eaFont(run);
    }
    if (mode === "edit") paragraph.keys(PARAGRAPH_KEYS);
  }
}

function rect(box: Probe): void {
  box.record("{x:number,y:number,cx:number,cy:number}");
  for (const key of ["x", "y", "cx", "cy"]) box.at(key).finite("finite number (canvas px at MCP boundary)");
}

function eaFont(holder: Probe): void {
  const isValid = (family: unknown) => family === null || (typeof family === "string" && isCjkFontFamily(family));
  holder.optional("eaFont")?.expect(isValid, 'a CJK font family name such as "SimSun"/"宋体", or null to clear eaFont');
}

function legendPos(holder: Probe): void {
  const expected = LEGEND_POSITIONS.map((position) => `"${position}"`).join(" | ");
  holder.optional("legendPos")?.expect((value) => isOneOf(value, LEGEND_POSITIONS), expected);
}

function font(patch: Probe): void {
  patch.record("{fontSizePt?,fontFamily?,bold?,italic?,color?,...}").keys(FONT_KEYS);
  eaFont(patch);
  patch.optional("fontSizePt")?.finite("finite number in pt (font.fontSize in px on MCP)");
  for (const flag of ["bold", "italic", "underline", "strike"]) patch.optional(flag)?.boolean();
}

function fill(paint: Probe): void {
  if (typeof paint.value === "string") return;
  paint.record('"#RRGGBB" | "none" | {stops:[{pos,color}],angle?}').keys(GRADIENT_KEYS);
  const isStop = (stop: unknown) => isRecord(stop) && isFiniteNumber(stop.pos) && typeof stop.color === "string";
  for (const stop of paint.at("stops").items("[{pos:number,color:string}]"))
    stop.expect(isStop, "{pos:number,color:string}");
}

function stroke(line: Probe): void {
  if (line.value !== null) line.record("{color,widthEmu}|null").keys(STROKE_KEYS).at("color").text("color string");
}

function transform(op: Probe): void {
  const inGroup = Boolean(op.at("group").value ?? op.at("target").at("group").value);
  rect((inGroup && op.optional("absBox")) || op.at("box"));
  op.optional("rotDeg")?.finite("finite number in degrees");
}

function bodyProps(props: Probe): void {
  props.expect(hasFields, "{vert?,autofit?,insets?:{l?,t?,r?,b?},wrap?}").keys(BODY_KEYS);
  props.optional("wrap")?.boolean();
  const insets = props.optional("insets")?.record("{l?,t?,r?,b?} in EMU").keys(INSET_KEYS);
  for (const side of INSET_KEYS) insets?.optional(side)?.finite("finite number");
}

function paragraphFormat(format: Probe): void {
  format.record("{align?,bullet?,lineSpacingPct?,spaceBeforePt?,spaceAfterPt?}");
  format.expect(hasFields, "non-empty format patch").keys(FORMAT_KEYS);
  for (const key of ["lineSpacingPct", "spaceBeforePt", "spaceAfterPt"]) format.optional(key)?.finite("finite number");
}

function newElement(op: Probe): void {
  rect(op.at("offset"));
  op.at("kind").expect(isNonEmptyText, '"textbox" or preset shape name');
  const text = op.optional("paragraphs");
  if (text) paragraphs(text, "creation");
}

function newTable(op: Probe): void {
  rect(op.at("offset"));
  const count = (key: string) =>
    op.at(key).expect((n) => Number.isInteger(n) && Number(n) >= 1, "positive integer").value;
  const [rows, cols] = [count("rows"), count("cols")];
  for (const row of op.optional("cells")?.items(`${rows} rows of ${cols} paragraph arrays`, rows) ?? []) {
    for (const cell of row.items(`${cols} cells; each cell is a paragraph array`, cols)) paragraphs(cell, "creation");
  }
  trackSizes(op.optional("colWidths"), cols);
  trackSizes(op.optional("rowHeights"), rows);
}

function trackSizes(sizes: Probe | undefined, count: unknown): void {
  for (const size of sizes?.items(`array of ${count} positive widths in px (EMU after MCP conversion)`, count) ?? []) {
    size.expect((value) => isFiniteNumber(value) && value > 0, "positive finite number");
  }
}

function newChart(op: Probe): void {
  rect(op.at("offset"));
  for (const series of op.at("series").items("[{name:string,values:number[]}]")) {
    const values = series.at("values");
    if (!isRecord(series.value)) values.reject("number[]", series.value);
    values.expect(Array.isArray, "number[]");
  }
  legendPos(op);
  const isPerSeries = (list: unknown) => Array.isArray(list) && list.every((item) => Array.isArray(item ?? []));
  op.optional("pointColors")?.expect(isPerSeries, "(string|null)[][], one inner array per series");
}

function chartPatch(patch: Probe): void {
  patch.record("{series?,categories?,title?,...}").keys(CHART_PATCH_KEYS);
  for (const series of patch.optional("series")?.items("[{name:string,values:number[]}]") ?? [])
    series.keys(SERIES_KEYS);
  legendPos(patch);
}

function hasFields(value: unknown): boolean {
  return isRecord(value) && Object.keys(value).length > 0;
}
