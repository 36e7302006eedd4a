import type { WorkbookStyleEdit } from "../../../../shared/workbook/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";

const t = defineMessages({
  normal: ["常规", "Normal"],
  good: ["好", "Good"],
  bad: ["差", "Bad"],
  neutral: ["适中", "Neutral"],
  input: ["输入", "Input"],
  output: ["输出", "Output"],
  calculation: ["计算", "Calculation"],
  warning: ["警告文本", "Warning text"],
  note: ["注释", "Note"],
  title: ["标题", "Title"],
  heading1: ["标题 1", "Heading 1"],
  heading2: ["标题 2", "Heading 2"],
  total: ["汇总", "Total"],
  accent: ["着色", "Accent"],
  accentLight: ["浅着色", "Light accent"],
});

interface CellStylePreset {
  readonly id: string;
  readonly label: () => string;
  readonly style: WorkbookStyleEdit;
}

const edge = (color: string, style: "thin" | "medium" | "double" = "thin") => ({ style, color });
const box = (color: string) => ({
  borderTop: edge(color),
  borderBottom: edge(color),
  borderLeft: edge(color),
  borderRight: edge(color),
});
const PLAIN: WorkbookStyleEdit = {
  bold: false,
  italic: false,
  fontColor: null,
  fillColor: null,
  borderTop: null,
  borderBottom: null,
  borderLeft: null,
  borderRight: null,
};

export const CELL_STYLES: readonly CellStylePreset[] = [
  { id: "normal", label: t.normal, style: PLAIN },
  { id: "good", label: t.good, style: { fillColor: "#C6EFCE", fontColor: "#006100" } },
  { id: "bad", label: t.bad, style: { fillColor: "#FFC7CE", fontColor: "#9C0006" } },
  { id: "neutral", label: t.neutral, style: { fillColor: "#FFEB9C", fontColor: "#7F6000" } },
  { id: "input", label: t.input, style: { fillColor: "#FFCC99", fontColor: "#3F3F76", ...box("#7F7F7F") } },
  {
    id: "output",
    label: t.output,
    style: { bold: true, fillColor: "#F2F2F2", fontColor: "#3F3F3F", ...box("#3F3F3F") },
  },
  {
    id: "calculation",
    label: t.calculation,
    style: { bold: true, fillColor: "#F2F2F2", fontColor: "#C55A11", ...box("#7F7F7F") },
  },
  { id: "warning", label: t.warning, style: { fontColor: "#C00000" } },
  { id: "note", label: t.note, style: { fillColor: "#FFFFCC", ...box("#B2B2B2") } },
  { id: "title", label: t.title, style: { fontSize: 18, fontColor: "#1F3864" } },
  {
    id: "heading1",
    label: t.heading1,
    style: { bold: true, fontSize: 15, fontColor: "#1F3864", borderBottom: edge("#4472C4", "medium") },
  },
  {
    id: "heading2",
    label: t.heading2,
    style: { bold: true, fontSize: 13, fontColor: "#1F3864", borderBottom: edge("#A5BCE3", "medium") },
  },
  {
    id: "total",
    label: t.total,
    style: { bold: true, borderTop: edge("#4472C4"), borderBottom: edge("#4472C4", "double") },
  },
  { id: "accent", label: t.accent, style: { fillColor: "#4472C4", fontColor: "#FFFFFF" } },
  { id: "accentLight", label: t.accentLight, style: { fillColor: "#D9E2F3" } },
];
