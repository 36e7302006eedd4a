import { z } from "zod";
import { fontsNamedIn, ignoredOpFields, normalizeOpFields, otherFonts } from "../../agent-ops/index.ts";
import { formatLayoutDensity, formatLayoutWhitespace } from "../../analysis/index.ts";
import { missingOfDeck, pageTitles, planAdditions, runningText } from "../../authoring/index.ts";
import { type OpRecord, opVocabulary, type TxnResult, targetOf } from "../../ops/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import type { Written } from "../adapter/writes.ts";
import { auditPage, auditTouchedPages, pagesLeftBlank, touchedAuditIndexes } from "../framework/audits.ts";
import { recordsOf } from "../framework/compact-records.ts";
import { ifAny, ToolRefusal } from "../framework/results.ts";
import { defineTool, revisionSchema } from "../framework/tool.ts";
import type { ToolCall } from "../framework/tool-call.ts";
import { asSent, withoutOthers } from "../ops/as-sent.ts";
import { MAX_BATCH_OPS, rawOpSchema, UNIT_PARAM_DOC, unitSchema } from "../ops/deck-units.ts";
import { withWholePicture, withWholePictures } from "../ops/whole-pictures.ts";
import { packWarnings } from "../packs/pack-warnings.ts";
import { effectsOfTheme, isThemed, keptReadable } from "./readable-theme.ts";

const DESCRIPTION = `Edit the live deck: applies canonical ops as one transaction and one undo step. The user sees the change at once.

Addressing: target {slide, el}, with ids from get_deck_outline or read_slide (e_ ids are durable). Footers, menus and other texts of a master or layout take the target {part, el} that read_slide names, and change on all pages that show them. For a child of a group, target.el is the child and group is the group's id. A creating op may declare clientRef:"name"; later ops of the same atomic call can then use "@name" for target.el, group, els, a connector's targetId or an animation's sourceId, and records give the real ids.

Units: everything is canvas px, including font sizes, stroke widths, table sizes and text insets. There is no emu.

Ops:
${opVocabulary()}

Common signatures (fields stand beside op and target):
setText {paragraphs:[{runs:[{text,fontSize?,bold?,color?}],align?}]}
setFont {font:{fontSize?,bold?,italic?,color?,fontFamily?,eaFont?}}
setFill {fill:"#RRGGBB"|"none"}
setStroke {stroke:{color,width}|null}
setTransform {box:{x,y,cx,cy},rotDeg?}
addElement {kind:"textbox"|"rect"|"roundRect"|…|"line"|"lineArrow"|"lineBent",offset:{x,y,cx,cy},paragraphs?,fill?,stroke?}
addTable {rows,cols,offset,cells?:[[[{runs:[{text}]}]]]}
addChart {kind:"bar"|"line"|"pie"|…,categories,series:[{name,values}],offset}
setTableCell {row,col,paragraphs}
moveSlide {to}
For any other op, use describe_ops or send your best guess: a failing op returns its exact usage line, an unknown name returns the full list, and dry_run rehearses without touching the deck. Send ops as a real JSON array and target, box, font and props as objects, never as strings.

Concurrency: with expectedRevision the write is refused if anyone has edited since. Without it the write lands on the current revision, which suits agents that each work on one page; they must then address it by slideId (target.slide "s_N"), because indexes shift when pages are added or removed.

Result: check "applied" in this tool's own result; a successful dispatch does not confirm an edit. A write returns layoutAudit for the whole current state of every affected page (the same checker as check_layout); findings do not undo it. Rejected writes and dry runs have no audit. A rejected atomic transaction applies nothing: fix the reported fields and resend. If one field fails twice on a page, split that page into smaller calls (shell first, then title, body, footer).`;

const MAX_PREVIEW_LENGTH = 40;

const REJECTED_GUIDANCE =
  "Nothing was applied. Fix the reported fields and resend this shard; if the same field fails twice on one page, split the page into smaller apply_ops calls.";

export const applyOpsTool = defineTool({
  name: "apply_ops",
  kind: "write",
  onPage: true,
  description: DESCRIPTION,
  args: {
    ops: z.array(rawOpSchema).min(1).max(MAX_BATCH_OPS),
    isolation: z
      .enum(["atomic", "per_op"])
      .optional()
      .describe('"atomic" (default): all or nothing. "per_op": apply the ops that pass and list the rest.'),
    dry_run: z.boolean().optional().describe("Report the plan and its failures, and change nothing."),
    audit: z
      .boolean()
      .optional()
      .describe(
        "Omitted: audit the affected pages as they stand. true: report only what this change introduced, best for edits of an existing deck. false: no audit.",
      ),
    unit: unitSchema.describe(UNIT_PARAM_DOC),
    expectedRevision: revisionSchema.optional(),
  },
  async run({ ops, isolation, dry_run: dryRun, audit, unit, expectedRevision }, call) {
    const hints: string[] = [];
    const repaired = normalizeOpFields(ops, hints);
    const before = call.readSnapshot();
    refuseNewPlaces(repaired, before);
    const templateOf = (index: number) => call.readTemplateOf(index);
    const deck = { slides: before.slides, templateOf };
    const { making, shaping, notices, ...planned } = planAdditions(repaired, deck);
    const own = withWholePictures(call.inDeckUnits(planned.ops, unit, before, hints), notices);
    const others = call.withAssets(shaping, before).map((op) => withWholePicture(op).whole);
    const commands = [...making, ...own, ...others];
    const written = await keptReadable(
      call,
      before,
      await call.mutate({ commands, expectedRevision, isolation, dryRun }),
    );
    const result = asSent(withoutOthers(written, ops, making.length), repaired, making.length);
    const { transaction } = result.mutation;
    const status = statusOf(transaction);
    const fields = {
      applied: transaction.applied,
      status,
      dryRun: transaction.dryRun,
      plan: transaction.plan,
      failures: transaction.failures,
      records: transaction.records && recordsOf(result),
      saved: null,
      guidance: status === "rejected" ? REJECTED_GUIDANCE : undefined,
      ignoredFields: ifAny(ignoredOpFields(repaired)),
      normalizedFields: ifAny(hints),
      ...(isThemed(written) && effectsOfTheme(before, written, repaired)),
      ...(isThemed(written) && fontsKept(repaired, written.snapshot)),
      ...(transaction.applied && (await review(written, before, call, { audit, notices }))),
    };
    return { ...call.answer(fields, written.snapshot), ...(status === "rejected" && { isError: true }) };
  },
});

const KEPT_FONTS =
  'Texts on these pages keep other fonts: code, symbols, the lettering of logos, or Chinese text if the new font has no such characters. If they are to change as well, send applyTheme with colors:{} and typefaces:{"old font":"new font"}; otherwise say what was kept.';

/** Tells an agent which fonts a deck still has besides those of its new theme. */
function fontsKept(ops: readonly OpRecord[], { slides }: DeckSnapshot) {
  const named = fontsNamedIn(ops.filter(({ op }) => op === "applyTheme"));
  const pages = named.length > 0 ? otherFonts(named, slides) : {};
  return Object.keys(pages).length > 0 ? { otherFonts: { pages, note: KEPT_FONTS } } : {};
}

const NEW_PLACES = ["title", "body"];

/** Refuses names of positions that only the tools for new pages support. */
function refuseNewPlaces(ops: readonly OpRecord[], { slides, slideIds }: DeckSnapshot): void {
  for (const [at, op] of ops.entries()) {
    const { el, slide } = targetOf(op);
    const name = NEW_PLACES.find((place) => el === `@${place}`);
    if (!name || ops.some(({ clientRef }) => clientRef === name)) continue;
    const index = typeof slide === "number" ? slide : slideIds.indexOf(String(slide));
    const [page, title] = [slides[index], pageTitles(slides)[index]];
    const meant = name === "title" ? title : page && title && runningText(page, title);
    const element = meant
      ? `On this page, that is ${JSON.stringify(meant.id)} (${JSON.stringify(meant.text.slice(0, MAX_PREVIEW_LENGTH))}).`
      : "Take the element's id from read_slide.";
    throw new ToolRefusal(
      `ops[${at}]: "@${name}" names a place on a new page, in compose_slide and append_slide only. ${element}`,
    );
  }
}

function statusOf({ applied, dryRun, failures }: TxnResult) {
  if (dryRun) return "dry_run";
  if (!applied) return "rejected";
  return failures?.length ? "partial" : "applied";
}

interface Review {
  readonly audit: boolean | undefined;
  readonly notices: readonly string[];
}

async function review(written: Written, before: DeckSnapshot, call: ToolCall, { audit, notices }: Review) {
  const { snapshot } = written;
  const touched = touchedAuditIndexes(written);
  const added = touched.find((at) => !before.slideIds.includes(snapshot.slideIds[at] ?? ""));
  const found = call.asFound(before);
  const ownPages = touched.filter((at) => !found.slideIds.includes(snapshot.slideIds[at] ?? ""));
  return {
    notices: ifAny([
      ...notices,
      ...ownPages.flatMap((at) => madeBlank(snapshot, at)),
      ...(added === undefined ? [] : pagesLeftBlank(snapshot, added)),
    ]),
    ...(audit !== false && {
      ...(audit ? auditTouchedPages(written, found) : absoluteAudit(snapshot, touched, before)),
      layoutWhitespace: formatLayoutWhitespace(snapshot, touched),
    }),
    // This report asks for more content, which nobody wants on a page that the agent has found in the deck.
    layoutDensity: formatLayoutDensity(snapshot, ownPages),
    ...(await packWarnings(snapshot, touched)),
  };
}

function madeBlank({ slides, slideIds }: DeckSnapshot, at: number): string[] {
  const missing = missingOfDeck(slides, at);
  if (missing.length === 0) return [];
  const page = `Page ${at + 1} lacks what the deck's other pages have: ${missing.join(", ")}.`;
  const slideId = JSON.stringify({ slideId: slideIds[at] });
  return [
    `${page} append_slide and compose_slide make pages that have it, and fill them in the same call. Unless this one is meant to differ, call delete_slide with ${slideId} and make it anew by one of them.`,
  ];
}

function absoluteAudit(snapshot: DeckSnapshot, indexes: readonly number[], before: DeckSnapshot) {
  const lines = indexes.map(
    (at) => `P${at + 1} (slideId ${snapshot.slideIds[at]}): ${auditPage(snapshot, at, before)}`,
  );
  const layoutAudit = lines.join("\n") || "Inconclusive: no surviving affected page was recorded.";
  return { auditScope: "absolute", layoutAudit };
}
