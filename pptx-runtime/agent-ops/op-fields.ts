/**
 * Corrects ops of agents that are almost valid. If a mistake has only one possible meaning, it is corrected and the
 * agent is told. Everything else is refused.
 */
import { compact, deepCopy, isOneOf, isRecord, isSameJson } from "../../shared/index.ts";
import type { OpRecord } from "../ops/index.ts";
import {
  GuidedError,
  isOpName,
  KNOWN_OP_FIELDS,
  nearMissKey,
  OP_SHARED_FIELDS,
  OP_TARGET_FIELDS,
  OP_TOP_LEVEL_FIELDS,
} from "../ops/portable.ts";
import { type Fields, type Located, resolveMarks, resolveSpacingAliases, runsOf } from "./op-paragraphs.ts";

/** A record that is being corrected. Each correction changes `fields` in place and adds a hint. */
interface Repair extends Located {
  readonly hints: string[];
}

/** The kinds of charts by the names that models use for them, in small letters. */
const CHART_NAMES: ReadonlyMap<string, string> = new Map([
  ...["bar", "line", "area", "pie", "doughnut", "scatter", "radar"].map((kind) => [kind, kind] as const),
  ["column", "bar"],
  ["columnstacked", "barStacked"],
  ["stackedcolumn", "barStacked"],
  ["barstacked", "barStacked"],
  ["stackedbar", "barStacked"],
  ["donut", "doughnut"],
]);
const FONT_FIELDS = ["fontFamily", "eaFont", "bold", "italic", "underline", "strike", "color"];
const FORMAT_FIELDS = ["align", "bullet", "bulletChar", "lineSpacingPct", "spaceBeforePt", "spaceAfterPt"];

/** Corrects ops. Correcting the result again changes nothing. */
export function normalizeOpFields(ops: readonly OpRecord[], hints: string[] = []): OpRecord[] {
  return deepCopy(ops).map((op, index) => {
    const repair = { fields: op, path: `ops[${index}]`, hints };
    unwrapParams(repair);
    correctMisspeltFields(repair, [...OP_SHARED_FIELDS, ...((isOpName(op.op) && OP_TOP_LEVEL_FIELDS[op.op]) || [])]);
    correctMisspeltFields(inner(repair, "target"), OP_TARGET_FIELDS);
    moveMisplacedFields(op.op, repair);
    if (isOneOf(op.op, ["addElement", "addTable", "addChart", "setTransform"])) {
      const box = inner(repair, op.op === "setTransform" ? "box" : "offset");
      rename(box, "w", "cx");
      rename(box, "h", "cy");
    }
    for (const run of runsOf(op, repair.path)) {
      rename({ ...run, hints }, "size", "fontSize");
      rename({ ...run, hints }, "family", "fontFamily");
    }
    resolveSpacingAliases(op);
    if (resolveMarks(op)) hints.push(`${repair.path}: **words** → bold runs`);
    return op;
  });
}

/** Repairs the fields of a nested record. An empty one replaces anything else. */
function inner({ fields, path, hints }: Repair, key: string): Repair {
  const value = fields[key];
  return { fields: isRecord(value) ? value : {}, path: `${path}.${key}`, hints };
}

function unwrapParams({ fields, path, hints }: Repair): void {
  if (!("params" in fields)) return;
  const { params } = fields;
  if (!isRecord(params)) {
    throw new GuidedError(`${path}.params: expected a flat field object; received ${JSON.stringify(params)}`);
  }
  const twice = Object.keys(params).find((key) => key in fields);
  if (twice) throw new GuidedError(`${path}.params.${twice}: ambiguous with ${path}.${twice}; provide one field`);
  Object.assign(fields, params);
  delete fields.params;
  hints.push(`${path}.params → flat op fields`);
}

function correctMisspeltFields(repair: Repair, allowed: readonly string[]): void {
  const { fields, path, hints } = repair;
  const movedFrom = new Map<string, string>();
  for (const key of Object.keys(fields)) {
    const meant = allowed.includes(key) || KNOWN_OP_FIELDS.has(key) ? undefined : nearMissKey(key, allowed);
    if (meant === undefined) continue;
    const first = movedFrom.get(meant);
    if (first === undefined) {
      if (meant in fields) continue;
      rename(repair, key, meant);
      movedFrom.set(meant, key);
    } else if (isSameJson(fields[key], fields[meant])) {
      delete fields[key];
      hints.push(`${path}.${key} → ${path}.${meant} (duplicate of ${path}.${first})`);
    } else {
      throw new GuidedError(
        `${path}.${key}: ambiguous with ${path}.${first}; both mean ${path}.${meant} with different values; provide one field`,
      );
    }
  }
}

function moveMisplacedFields(name: string, repair: Repair): void {
  switch (name) {
    case "setFont":
      gatherFontSize(repair);
      for (const field of FONT_FIELDS) moveInto(repair, "font", field);
      break;
    case "setFill":
      rename(repair, "color", "fill");
      break;
    case "setStroke":
      gatherStroke(repair);
      break;
    case "addElement":
      rename(repair, "fillColor", "fill");
      dropNullStroke(repair);
      break;
    case "setTextBodyProps":
      rename(repair, "bodyPr", "props");
      moveInto(repair, "props", "insets");
      break;
    case "setParagraphFormat":
      for (const field of FORMAT_FIELDS) moveInto(repair, "format", field);
      break;
    case "setTransform":
      rename(repair, "offset", "box");
      break;
    case "addChart":
      nameChartKind(repair);
      break;
    case "setChart":
      nameChartKind(inner(repair, "patch"));
      indexPointColors(inner(repair, "patch"));
  }
}

/** Accepts the names by which other programs know the kinds of charts, such as "columnClustered" and "areaChart". */
function nameChartKind(repair: Repair): void {
  const { fields, path, hints } = repair;
  for (const name of ["type", "chartType", "chartKind"]) rename(repair, name, "kind");
  const { kind } = fields;
  if (typeof kind !== "string") return;
  const plain = kind.toLowerCase().replace(/chart|clustered|[^a-z]/g, "");
  const meant = CHART_NAMES.get(plain);
  if (!meant || meant === kind) return;
  fields.kind = meant;
  hints.push(`${path}.kind "${kind}" → "${meant}"`);
}

function rename({ fields, path, hints }: Repair, from: string, to: string): void {
  if (!(from in fields)) return;
  if (to in fields) {
    const received = JSON.stringify(fields[from]);
    throw new GuidedError(`${path}.${from}: ambiguous with ${path}.${to}; expected one field; received ${received}`);
  }
  fields[to] = fields[from];
  delete fields[from];
  hints.push(`${path}.${from} → ${path}.${to}`);
}

function moveInto(repair: Repair, holder: string, from: string, to = from): void {
  const { fields, path, hints } = repair;
  if (!(from in fields)) return;
  const held = inner(repair, holder);
  if (to in held.fields) throw new GuidedError(`${path}.${from}: ambiguous with ${held.path}.${to}`);
  fields[holder] = { ...held.fields, [to]: fields[from] };
  delete fields[from];
  hints.push(`${path}.${from} → ${held.path}.${to}`);
}

function gatherFontSize(repair: Repair): void {
  const [stray, another] = ["fontSize", "size"].filter((key) => key in repair.fields);
  if (!stray) return;
  const font = inner(repair, "font").fields;
  if (another || "fontSize" in font || "fontSizePt" in font) {
    throw new GuidedError(`${repair.path}.${stray}: ambiguous with another font size; provide one field`);
  }
  moveInto(repair, "font", stray, "fontSize");
}

function gatherStroke({ fields, path, hints }: Repair): void {
  if (!("color" in fields || "width" in fields)) return;
  if ("stroke" in fields) throw new GuidedError(`${path}.stroke: ambiguous with top-level color/width`);
  fields.stroke = compact<Fields>({ color: fields.color, width: fields.width });
  delete fields.color;
  delete fields.width;
  hints.push(`${path}.color/width → ${path}.stroke`);
}

/** Accepts the colours of points as pages are read: as a list for each series. */
function indexPointColors({ fields, path, hints }: Repair): void {
  const lists = fields.pointColors;
  if (!Array.isArray(lists) || !lists.every(Array.isArray)) return;
  const byPlace = (list: readonly unknown[]) => Object.fromEntries(list.entries());
  fields.pointColors = byPlace(lists.map(byPlace));
  hints.push(`${path}.pointColors: lists → records by series and point`);
}

function dropNullStroke({ fields, path, hints }: Repair): void {
  if (fields.stroke !== null) return;
  delete fields.stroke;
  hints.push(`${path}.stroke:null → omitted stroke`);
}
