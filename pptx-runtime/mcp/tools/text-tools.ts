/** Changes texts and keeps their formats. The text is that of the document, without the line breaks of the page. */
import { z } from "zod";
import { compact, withoutMarks } from "../../../shared/index.ts";
import { LITERAL_NEWLINE_NOTICE, withRealLineBreaks } from "../../agent-ops/index.ts";
import { formatPhraseLeft } from "../../analysis/index.ts";
import {
  buildDisplayTextReplaceOps,
  buildTextReflowPlan,
  linesWithoutStress,
  replaceExactText,
  replaceFullText,
  type SkippedTable,
} from "../../authoring/index.ts";
import { type OpRecord, targetOf } from "../../ops/index.ts";
import { auditChangedPage, deltaAudit } from "../framework/audits.ts";
import { elementIdProjector, recordsOf } from "../framework/compact-records.ts";
import { fail } from "../framework/results.ts";
import { defineTool, elementIdSchema, revisionSchema, slideIndexSchema, trimmedText } from "../framework/tool.ts";
import { requirePage } from "../framework/tool-call.ts";
import { lostStress } from "./lost-stress.ts";
import { resolveElement } from "./resolve-element.ts";

const GROUPED_TABLES =
  "Tables inside a group cannot be edited by cell; ungroup them first (ungroupElement), then retry.";
const UNMATCHED =
  'Inspect failures and re-read each remaining target with read_slide detail:"state". Use replace_text for a text element (it matches across runs and keeps the source formatting), and setTableCell with explicit srcPara and srcRun mappings for a table cell.';

export const replaceTextTool = defineTool({
  name: "replace_text",
  kind: "write",
  description:
    "Replace an exact phrase in one text element, keeping its paragraphs, mixed formatting and hyperlinks. A match may span runs within a paragraph; the replacement takes the style of the first matched run. It is refused unless the phrase occurs exactly expectedOccurrences times. It changes no geometry or autofit, and returns an audit of what the change did to the layout.",
  args: {
    slideIndex: slideIndexSchema,
    elementId: elementIdSchema,
    find: z.string().min(1).describe("Exact text within one paragraph."),
    replace: z.string().describe("Empty removes the phrase."),
    expectedOccurrences: z.int().min(1).default(1),
    expectedRevision: revisionSchema.optional(),
  },
  async run({ slideIndex, elementId, find, replace, expectedOccurrences, expectedRevision }, call) {
    const before = call.readSnapshot();
    const { slideId, ...state } = call.readState(slideIndex);
    const element = resolveElement(state, elementId);
    if (!element?.paragraphs)
      return fail('Target must resolve to one text element id; read_slide with detail:"state" first.');
    const text = withRealLineBreaks(replace);
    const allowParagraphBreaks = text !== replace;
    const { paragraphs, occurrences } = replaceExactText(element.paragraphs, find, text, expectedOccurrences, false, {
      allowParagraphBreaks,
    });
    const target = compact({ slide: slideId, el: element.id, group: element.groupId });
    const written = await call.commit({ commands: [{ op: "setText", target, paragraphs }], expectedRevision });
    const { snapshot } = written;
    const notice = allowParagraphBreaks ? LITERAL_NEWLINE_NOTICE : undefined;
    const audit = auditChangedPage(snapshot, snapshot.slideIds.indexOf(slideId), call.asFound(before));
    return call.answer(
      { applied: true, occurrences, notice, records: recordsOf(written), saved: null, ...audit },
      snapshot,
    );
  },
});

export const replaceTextWithReflowTool = defineTool({
  name: "replace_text_with_reflow",
  kind: "write",
  description:
    "Give one displayed title, label or paragraph its complete new wording, and make room for it. When the text grows, the subtitle, date or author text that follows directly below it moves down in the same transaction and is listed in reflowedFollowerIds; the tool finds these itself. Use it instead of setText plus guessed transforms whenever the new wording may wrap or overflow.",
  args: {
    slideIndex: slideIndexSchema,
    elementId: elementIdSchema,
    replacement: trimmedText(500).describe("The whole new text."),
    expectedRevision: revisionSchema.optional(),
  },
  async run({ slideIndex, elementId, replacement: sent, expectedRevision }, call) {
    const before = call.readSnapshot();
    const { slide } = requirePage(before, slideIndex);
    const element = resolveElement(call.readState(slideIndex), elementId);
    if (!element?.paragraphs)
      return fail('Read the target with detail:"state"; one text element with source paragraphs is required.');
    const marked = withRealLineBreaks(sent);
    const paragraphs = replaceFullText(element.paragraphs, marked, { keepsSide: true });
    const replacement = withoutMarks(marked);
    const { commands, reflowedFollowerIds } = buildTextReflowPlan(
      slide,
      slideIndex,
      elementIdProjector(before)(element.id, slideIndex),
      replacement,
      paragraphs,
    );
    const written = await call.commit({ commands, expectedRevision }, "text reflow transaction failed");
    const fields = {
      applied: true,
      pageNumber: slideIndex + 1,
      elementId,
      replacement,
      notice: marked === sent ? undefined : LITERAL_NEWLINE_NOTICE,
      lostStress: lostStress(linesWithoutStress(element.paragraphs, paragraphs).map((line) => ({ elementId, line }))),
      reflowedFollowerIds,
      records: recordsOf(written),
      saved: null,
      ...auditChangedPage(written.snapshot, slideIndex, call.asFound(before)),
    };
    return call.answer(fields, written.snapshot);
  },
});

export const findReplaceDisplayTextTool = defineTool({
  name: "find_replace_display_text",
  kind: "write",
  description:
    'Replace a phrase everywhere in the deck\'s reader-facing text (text elements and table cells), keeping rich formatting. It matches the source text across formatting runs and visual line wraps, case-sensitively, and never touches pictures, charts or masters; stillShown names where the phrase is left, also with other capitals, and how to change it there. What succeeds is kept; check for status "partial".',
  args: {
    find: trimmedText(120),
    replace: z.string().max(160),
    skipExisting: z
      .boolean()
      .default(true)
      .describe(
        'When replace contains find ("AI" to "AI (artificial intelligence)"), leave alone what is expanded already.',
      ),
    expectedRevision: revisionSchema.optional(),
  },
  async run({ find, replace, skipExisting, expectedRevision }, call) {
    const before = call.readSnapshot();
    const project = elementIdProjector(before);
    const located = (slideIndex: number, id: string) => ({ page: slideIndex + 1, elementId: project(id, slideIndex) });
    const placeOf = (op: OpRecord) => located(Number(op.slideIndex), String(targetOf(op).el));
    const countElements = (ops: OpRecord[]) => new Set(ops.map((op) => JSON.stringify(placeOf(op)))).size;

    const grouped: SkippedTable[] = [];
    const states = call.readAllStates(before);
    const commands = buildDisplayTextReplaceOps(states, find, replace, skipExisting, before.slides, grouped);
    const skipped = grouped.map(({ slideIndex, elementId }) => located(slideIndex, elementId));
    if (commands.length === 0) {
      const inTables =
        skipped.length > 0 ? ` It matched in grouped table(s) ${JSON.stringify(skipped)}. ${GROUPED_TABLES}` : "";
      const shown = formatPhraseLeft(before.slides, { find, replace }, call.readTemplateTexts());
      const elsewhere = shown ? ` ${shown}` : "";
      return fail(
        `"${find}" was not found in editable display text that still needs replacement.${inTables}${elsewhere}`,
      );
    }

    const { mutation, snapshot } = await call.commit(
      { commands, isolation: "per_op", expectedRevision: expectedRevision ?? before.revision },
      "display-text replacement failed",
    );
    const { failures = [] } = mutation.transaction;
    const failed = failures.flatMap(({ index }) => commands[index] ?? []);
    const replaced = commands.filter((op) => !failed.includes(op));
    const changedIndexes = [...new Set(replaced.map((op) => Number(op.slideIndex)))];
    const fields = {
      applied: true,
      find,
      replace,
      status: failed.length + skipped.length > 0 ? "partial" : "applied",
      failures,
      matchedElements: countElements(commands),
      replacedElements: countElements(replaced),
      changedPages: changedIndexes.map((index) => index + 1),
      ...(skipped.length > 0 && { skippedGroupedTables: skipped, skippedReason: GROUPED_TABLES }),
      stillShown: formatPhraseLeft(snapshot.slides, { find, replace }, call.readTemplateTexts()),
      ...(failed.length > 0 && {
        unmatchedElements: failed.map((op) => ({ ...placeOf(op), row: op.row, col: op.col })),
        unmatchedReason: UNMATCHED,
      }),
      saved: null,
      ...deltaAudit(snapshot, changedIndexes, call.asFound(before)),
    };
    return call.answer(fields, snapshot);
  },
});
