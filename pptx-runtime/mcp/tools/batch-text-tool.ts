/**
 * Changes many texts of a page in a single transaction, for example for a translation, and reports the remaining ones.
 */
import { z } from "zod";
import { compact, getOrCreate, withoutMarks } from "../../../shared/index.ts";
import { LITERAL_NEWLINE_NOTICE, withRealLineBreaks } from "../../agent-ops/index.ts";
import {
  linesWithoutStress,
  replaceExactText,
  replaceFullText,
  sourceText,
  TextMatchMismatchError,
} from "../../authoring/index.ts";
import { CHART_TEXT_FIELDS, type ChartTextTarget, chartTextKey } from "../../file/index.ts";
import { type OpRecord, targetOf } from "../../ops/index.ts";
import type { ElementState, SlideState } from "../../workspace/index.ts";
import { holdsLetters } from "../adapter/reads.ts";
import { structuredAuditChangedPage } from "../framework/audits.ts";
import { affectedChartTexts, elementIdProjector, recordsOf } from "../framework/compact-records.ts";
import { ok, ToolRefusal } from "../framework/results.ts";
import { defineTool, elementIdSchema, revisionSchema, slideIndexSchema } from "../framework/tool.ts";
import { requirePage } from "../framework/tool-call.ts";
import { lostStress } from "./lost-stress.ts";
import { resolveElement } from "./resolve-element.ts";

const DESCRIPTION = `Replace text in many elements of one page, all or nothing: every replacement is validated before anything is written. Paragraph styles, the styles of unchanged runs and hyperlinks stay, and so do soft line breaks, also when lines are added or dropped.

To translate or rewrite whole elements, use mode "full_text" with only elementId and replace; the tool reads the source itself. Words between ** and ** look like those that were set off in the old text, which read_slide names. Otherwise (mode "exact", the default) each item finds and replaces an exact phrase. One item per element. For a chart, copy a chartText target from read_slide, one item per chart field; the chart's XML, styles and numbers stay, and its embedded workbook's strings are updated. Table cells are not edited here; use the setTableCell op.

The result carries layoutIssues for this change, and textCoverage.uncovered: the page's texts that this batch did not process (numbers are left out). They are not in themselves failures.`;

const chartTextSchema = z.strictObject({
  field: z.enum(CHART_TEXT_FIELDS),
  seriesIndex: z.int().min(0).optional(),
  pointIndex: z.int().min(0).optional(),
  axisId: z.string().min(1).optional(),
});

const itemSchema = z.object({
  elementId: elementIdSchema,
  chartText: chartTextSchema.optional().describe("A chart text target from read_slide; omit for ordinary text."),
  find: z.string().min(1).optional().describe("Required in exact mode; omit in full_text mode."),
  replace: z.string(),
  expectedOccurrences: z.int().min(1).optional().describe("Exact mode only; default 1."),
});

type Item = z.infer<typeof itemSchema>;

/** The results of the items so far. */
interface Batch {
  readonly slideId: string;
  readonly textOps: OpRecord[];
  readonly chartEdits: Map<ElementState, object[]>;
  readonly covered: Set<string>;
  /** The lines in which some words were highlighted before, and none are now. */
  readonly plainLines: { readonly elementId: string; readonly line: string }[];
}

function coverageKey({ id }: ElementState, chartText?: ChartTextTarget): string {
  return chartText ? id + chartTextKey(chartText) : id;
}

export const batchReplaceTextTool = defineTool({
  name: "batch_replace_text",
  kind: "write",
  onPage: true,
  description: DESCRIPTION,
  args: {
    slideIndex: slideIndexSchema.optional(),
    mode: z
      .enum(["exact", "full_text"])
      .default("exact")
      .describe('"full_text" replaces a whole element without your copying its source text.'),
    replacements: z.array(itemSchema).min(1).max(100),
    expectedRevision: revisionSchema.optional(),
  },
  async run({ slideIndex, mode, replacements, expectedRevision }, call) {
    const before = call.readSnapshot();
    const state = call.readState(requirePage(before, slideIndex).slideIndex);
    const { slideId } = state;
    const batch: Batch = { slideId, textOps: [], chartEdits: new Map(), covered: new Set(), plainLines: [] };
    const entries = replacements.map((item) => {
      assertFitsMode(item, mode);
      return addItem(batch, state, item);
    });
    const chartOps = [...batch.chartEdits].map(([{ id, groupId }, edits]) =>
      compact({ op: "setChartText", target: { slide: slideId, el: id }, group: groupId, edits }),
    );
    const written = await call.commit({ commands: [...batch.textOps, ...chartOps], expectedRevision });

    const { snapshot, mutation } = written;
    for (const record of mutation.transaction.records ?? []) {
      const chart = resolveElement(state, String(targetOf(record.op).el));
      for (const text of affectedChartTexts(record) ?? []) {
        if (chart) batch.covered.add(coverageKey(chart, chartTextSchema.strip().parse(text)));
      }
    }
    const project = elementIdProjector(snapshot);
    const projected = <Entry extends { elementId: string }>(entry: Entry) => ({
      ...entry,
      elementId: project(entry.elementId, slideId),
    });
    const hadLiteralBreaks = replacements.some(
      ({ chartText, replace }) => !chartText && withRealLineBreaks(replace) !== replace,
    );
    const uncovered = state.elements.flatMap((element) => textsLeft(element, state, batch.covered));
    const fields = {
      applied: true,
      replacements: entries.map(projected),
      notice: hadLiteralBreaks ? LITERAL_NEWLINE_NOTICE : undefined,
      lostStress: lostStress(batch.plainLines.map(projected)),
      records: recordsOf(written),
      saved: null,
      auditScope: "delta",
      layoutIssues: structuredAuditChangedPage(snapshot, snapshot.slideIds.indexOf(slideId), call.asFound(before)),
      textCoverage: {
        scope: "this_batch",
        uncovered: uncovered.filter(({ text }) => holdsLetters(text)).map(projected),
      },
    };
    return ok(JSON.stringify(fields) + call.metadata(snapshot));
  },
});

function refusalOf(error: object): ToolRefusal {
  return new ToolRefusal(JSON.stringify({ applied: false, error }));
}

function assertFitsMode({ elementId, find, expectedOccurrences }: Item, mode: "exact" | "full_text"): void {
  if (mode === "exact" ? find !== undefined : (find ?? expectedOccurrences) === undefined) return;
  const rule =
    mode === "exact"
      ? 'Exact mode requires find; use mode:"full_text" for whole-element replacement.'
      : "full_text mode accepts elementId and replace only; omit find and expectedOccurrences.";
  throw refusalOf({ code: "INVALID_ARGUMENT", elementId, message: `${rule} No changes were applied.` });
}

function addItem(batch: Batch, state: SlideState, item: Item) {
  const { elementId, chartText } = item;
  const element = resolveElement(state, elementId);
  if (!element || !(chartText ?? element.paragraphs)) {
    throw new ToolRefusal(
      `Target "${elementId}" must resolve to one text element id returned by read_slide; no changes were applied.`,
    );
  }
  const outer = outerGroupOf(element, state);
  if (outer && !chartText) {
    throw new ToolRefusal(
      `Text "${elementId}" lies in a group within the group "${outer}", where it can't be edited. Leave it out and call again, or first ungroup "${outer}" with the op ungroupElement. No changes were applied.`,
    );
  }
  try {
    if (chartText) addChartEdit(batch, element, chartText, item);
    else addTextEdit(batch, element, item);
  } catch (error) {
    if (!(error instanceof TextMatchMismatchError)) throw error;
    const { expectedOccurrences, actualOccurrences, message } = error;
    throw refusalOf({
      code: "TEXT_MATCH_MISMATCH",
      elementId,
      chartText,
      expectedOccurrences,
      actualOccurrences,
      message,
    });
  }
  batch.covered.add(coverageKey(element, chartText));
  return { elementId: element.id, chartText, occurrences: item.expectedOccurrences ?? 1 };
}

function addTextEdit(batch: Batch, element: ElementState, item: Item): void {
  const { elementId, find, replace, expectedOccurrences } = item;
  const { id, groupId, paragraphs: source = [] } = element;
  if (batch.covered.has(coverageKey(element))) {
    throw new ToolRefusal(
      `Element "${elementId}" has more than one replacement; combine them into one exact replacement so the batch stays deterministic. No changes were applied.`,
    );
  }
  const text = withRealLineBreaks(replace);
  const paragraphs =
    find === undefined
      ? replaceFullText(source, text)
      : replaceExactText(source, find, text, expectedOccurrences, false, { allowWholeElementReplacement: true })
          .paragraphs;
  if (find === undefined) {
    batch.plainLines.push(...linesWithoutStress(source, paragraphs).map((line) => ({ elementId: id, line })));
  }
  batch.textOps.push({ op: "setText", target: compact({ slide: batch.slideId, el: id, group: groupId }), paragraphs });
}

function addChartEdit(batch: Batch, element: ElementState, target: ChartTextTarget, item: Item): void {
  const [field, another] = element.chartText?.filter((text) => chartTextKey(text) === chartTextKey(target)) ?? [];
  if (!field?.editable || another || batch.covered.has(coverageKey(element, target))) {
    throw new ToolRefusal(
      `Chart text target in "${item.elementId}" is missing, read-only, duplicate or ambiguous; re-read the slide. No changes were applied.`,
    );
  }
  const { find, replace, expectedOccurrences } = item;
  const text =
    find === undefined
      ? withoutMarks(replace)
      : sourceText(replaceExactText([{ runs: [field] }], find, replace, expectedOccurrences).paragraphs);
  getOrCreate(batch.chartEdits, element, () => []).push({ ...target, replace: text });
}

interface TextLeft {
  readonly elementId: string;
  readonly text: string;
  readonly editable: boolean;
  readonly [detail: string]: unknown;
}

/** The outermost group of an element. Only elements on the page itself or in such a group can be edited. */
function outerGroupOf({ groupId }: ElementState, { elements }: SlideState): string | undefined {
  return elements.find(({ id }) => id === groupId)?.groupId;
}

function textsLeft(element: ElementState, state: SlideState, covered: ReadonlySet<string>): TextLeft[] {
  const { id: elementId, groupId, chartText, paragraphs, table } = element;
  if (chartText) {
    return chartText
      .filter((item) => !covered.has(coverageKey(element, item)))
      .map(({ text, editable, reason, warning, ...target }) => ({
        elementId,
        chartText: target,
        text,
        editable,
        reason,
        warning,
      }));
  }
  if (table) {
    const reason = groupId && "Ungroup and re-read before editing table cells.";
    return table.rows.flatMap((cells, row) =>
      cells.map((cell, col) => {
        const text = sourceText(cell.text?.paragraphs ?? []);
        return { elementId, tableCell: { row, col }, text, editable: !groupId, reason };
      }),
    );
  }
  if (!paragraphs || covered.has(coverageKey(element))) return [];
  return [{ elementId, text: sourceText(paragraphs), editable: !outerGroupOf(element, state) }];
}
