/** Creates the pages of a deck from the template before any content is written. */
import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import { errorMessage, getOrCreate, sumOf, unlessEmpty } from "../../../shared/index.ts";
import {
  buildStripMarkerOps,
  pagePlanBlocksForShell,
  pagePlanCellsForShell,
  pagePlanRolesForShell,
  planShell,
  type ShellExpectation,
  validatePagePlan,
} from "../../authoring/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { LiveMcpSessionAdapter } from "../adapter/live-session-adapter.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import { fail, ifAny, ok, ToolRefusal } from "../framework/results.ts";
import { defineTool, revisionSchema } from "../framework/tool.ts";
import type { ToolCall } from "../framework/tool-call.ts";
import { applyBatches, assertPlanHolds, inBatches, listedPages } from "../packs/deck-building.ts";
import { type RolePages, readChrome, readPagePlan } from "../packs/pack-files.ts";

const DESCRIPTION = `Create the deck's page slots from the opened template copy: an optional cover, bodyCount body pages and an optional ending. Call it while you plan the outline, before begin_ai_run and before any content edit; afterwards it is refused. (compose_deck is the alternative that creates and fills all pages at once.)

Single-page template: body pages are clones of the template page; cover and ending are blank pages for you to design.
Role-page template: every slot clones the template page of its role, so covers, closings and section dividers already carry their backgrounds and slots. Fill them; do not redraw them. A body page's role (toc, section or content; none means content) comes from page-plan.json, which must lie beside the template.json copy: {"pages":[{"index","role","cell","blocks"?}]}, one entry per page of the final deck, index from 1, cell 3 to 9 for content pages, at least 4 distinct cells, the ending last. The plan may be longer than this call's bodyCount; a missing or shorter one fails with guidance.

Repeat the call with the same cover and ending and a larger bodyCount to add only the missing body slots before the ending; existing page ids keep their order. Pages are created in batches of at most 100 ops. The result is "ready", with the real page ids and pagePlanCells, or "incomplete": then resume with a new requestId.`;

const MARKER_TEXT = "AI生成";
const PAGES_ADDED: Readonly<Record<string, number>> = { addBlankSlide: 1, duplicateSlide: 1, deleteSlide: -1 };

/** The deck after the last preparation. */
interface PreparedShell extends ShellExpectation {
  readonly revision: number;
  /** The ids of the slides. Undefined if the result of a commit couldn't be read. */
  readonly slideIds?: readonly string[];
  readonly bodyRoles?: readonly string[];
}

interface ShellOps {
  readonly ops: readonly OpRecord[];
  /** The pages for a template with one page for each role. */
  readonly roles?: { readonly bodyRoles: readonly string[] } & Record<string, unknown>;
}

/** The prepared shells by binding id, so that every MCP session on a document knows them. */
const preparedShells = new WeakMap<LiveMcpSessionAdapter, Map<string, PreparedShell>>();

function endPageCount({ includeCover, includeEnding }: ShellExpectation): number {
  return Number(includeCover) + Number(includeEnding);
}

export const prepareSlideShellTool = defineTool({
  name: "prepare_slide_shell",
  kind: "write",
  exclusive: true,
  description: DESCRIPTION,
  args: {
    includeCover: z.boolean(),
    bodyCount: z.int().min(0).max(1000).describe("How many body pages the deck is to have in all."),
    includeEnding: z.boolean(),
    expectedRevision: revisionSchema.optional(),
  },
  async run({ includeCover, bodyCount, includeEnding, expectedRevision }, call) {
    const wanted = { includeCover, bodyCount, includeEnding };
    if (bodyCount + endPageCount(wanted) === 0) return fail("Shell must contain at least one page.");
    const before = call.readSnapshot();
    if ((expectedRevision ?? before.revision) !== before.revision) {
      return fail("STALE_REVISION: read the current deck before preparing its shell.");
    }
    if (before.aiRun.status !== "idle") return fail("Prepare the complete shell before beginning the content AI run.");
    const shells = getOrCreate(preparedShells, call.adapter, () => new Map());
    const bindingId = call.adapter.requestScope(call.capability);
    const { ops, roles } = await shellOps(wanted, before, shells.get(bindingId));

    const batchOps = inBatches(ops.map((op) => [op]));
    const { batches, error, isUnread, snapshot: built } = await applyBatches(call, before, batchOps);
    const snapshot = error ? built : await withOneMarker(call, built);
    const { revision, slideIds } = snapshot;
    if (batches > 0 || !error) {
      const added = sumOf(batchOps.slice(0, batches).flatMap((batch) => batch.map(({ op }) => PAGES_ADDED[op] ?? 0)));
      const prepared = { ...wanted, bodyCount: before.slides.length + added - endPageCount(wanted), revision };
      shells.set(bindingId, { ...prepared, slideIds: isUnread ? undefined : slideIds, bodyRoles: roles?.bodyRoles });
    }
    const pages = isUnread ? { revision, pageIdsPending: true } : { slides: listedPages(snapshot) };
    if (!error) return ok(JSON.stringify({ status: "ready", batches, ...pages, ...roles }) + call.metadata(snapshot));
    const guidance = "Keep completed pages; restore readable access and resume with a new requestId.";
    return fail(JSON.stringify({ status: "incomplete", batches, error, ...pages, guidance }) + call.metadata(snapshot));
  },
});

async function shellOps(wanted: ShellExpectation, deck: DeckSnapshot, prepared?: PreparedShell): Promise<ShellOps> {
  const { roles: template } = await readChrome(deck.workingPath);
  if (prepared) assertMayExtend(prepared, wanted, deck);
  else assertIsTemplateCopy(deck, template);
  if (!template) return { ops: singlePageOps(wanted, deck, prepared) };

  const plan = await readPagePlan(deck.workingPath);
  assertPlanHolds("prepare_slide_shell", validatePagePlan(plan, wanted));
  try {
    const { ops, bodyRoles, fellBackRoles } = planShell({
      ...template,
      ...wanted,
      bodyRoles: pagePlanRolesForShell(plan, wanted),
      existingBodyCount: prepared?.bodyCount,
      existingBodyRoles: prepared?.bodyRoles?.slice(0, prepared.bodyCount),
    });
    const pagePlanCells = unlessEmpty(pagePlanCellsForShell(plan, wanted));
    const pagePlanBlocks = unlessEmpty(pagePlanBlocksForShell(plan, wanted));
    // A deck that only has a cover and a closing page needs no further pages from the template.
    const left = prepared?.bodyCount === 0 ? [] : ops;
    return { ops: left, roles: { pagePlanCells, pagePlanBlocks, bodyRoles, fellBackRoles: ifAny(fellBackRoles) } };
  } catch (error) {
    throw new ToolRefusal(`prepare_slide_shell 页序规划失败：${errorMessage(error)}`);
  }
}

function assertMayExtend(
  prepared: PreparedShell,
  wanted: ShellExpectation,
  { slideIds, revision }: DeckSnapshot,
): void {
  if (prepared.bodyCount === 0 && wanted.bodyCount > 0) {
    throw new ToolRefusal(
      "The template seed was removed for a structure-only deck; restore a template body page before adding content slots.",
    );
  }
  const isAsLeft =
    prepared.includeCover === wanted.includeCover &&
    prepared.includeEnding === wanted.includeEnding &&
    prepared.revision === revision &&
    isDeepStrictEqual(prepared.slideIds ?? slideIds, slideIds);
  if (isAsLeft && wanted.bodyCount >= prepared.bodyCount) return;
  throw new ToolRefusal("Prepared page order or end-page choices changed; align pages before preparing again.");
}

function assertIsTemplateCopy({ slides: { length } }: DeckSnapshot, template: RolePages | undefined): void {
  if (length === (template?.templatePageCount ?? 1)) return;
  throw new ToolRefusal(
    template
      ? `Shell preparation starts from the ${template.templatePageCount}-page role-page chrome template copy; this deck has ${length} pages. 请先 open_pptx 授权范围内的模板副本（template.pptx），再调用 prepare_slide_shell。`
      : `Shell preparation starts from one template or blank page; current deck has ${length} pages. 请先打开授权范围内的单页模板副本，再调用 prepare_slide_shell。`,
  );
}

/** The template's page becomes the first body page. */
function singlePageOps(wanted: ShellExpectation, { slideIds }: DeckSnapshot, prepared?: PreparedShell): OpRecord[] {
  const bodyStart = Number(wanted.includeCover);
  const ops: OpRecord[] = [];
  if (!prepared && wanted.includeCover) {
    ops.push({ op: "addBlankSlide", target: { slide: 0 } }, { op: "moveSlide", target: { slide: 1 }, to: 0 });
  }
  if (!prepared && wanted.includeEnding) ops.push({ op: "addBlankSlide", target: { slide: bodyStart } });
  for (let count = prepared?.bodyCount ?? 1; count < wanted.bodyCount; count++) {
    ops.push({ op: "duplicateSlide", target: { slide: bodyStart + count - 1 }, clearText: false });
  }
  if (!prepared && wanted.bodyCount === 0) ops.push({ op: "deleteSlide", target: { slide: slideIds[0] } });
  return ops;
}

/**
 * Removes the superfluous markers: every copy of a template page has one, and the deck needs a single one. The shell is
 * ready even if this fails.
 */
async function withOneMarker(call: ToolCall, snapshot: DeckSnapshot): Promise<DeckSnapshot> {
  try {
    const commands = buildStripMarkerOps(call.readAllStates(snapshot), MARKER_TEXT);
    return commands.length > 0
      ? (await call.commit({ commands, expectedRevision: snapshot.revision })).snapshot
      : snapshot;
  } catch {
    return snapshot;
  }
}
