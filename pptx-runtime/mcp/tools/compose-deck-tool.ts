/** Composes a whole deck from a plan, in a template copy without any changes. */
import { z } from "zod";
import { unlessEmpty, withoutMarksIn } from "../../../shared/index.ts";
import { type CardStyle, inferDeckAccent, inferPageStyle, type PageStyle } from "../../analysis/index.ts";
import {
  CONTENT_ROLE,
  type ContentBlock,
  contentRegionFraction,
  contentRegionInputSchema,
  deckCanvasSchema,
  deckPlanPageSchema,
  designedPages,
  isAreaDrawnAsLines,
  isPlain,
  type PackLook,
  type PlannedPage,
  packLookSchema,
  pagePlanCellsForDeck,
  planDeck,
  planDeckStructure,
  plannedContentOps,
  planOf,
  roleBackgroundOps,
  roleBackgroundsFileSchema,
  validateDeckPagePlan,
  withCells,
} from "../../authoring/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import { keepTheirs } from "../../workspace/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import { serverErrorPayload } from "../errors.ts";
import { faintTexts } from "../framework/audits.ts";
import { fail, ifAny, ok, ToolRefusal } from "../framework/results.ts";
import { defineTool, revisionSchema } from "../framework/tool.ts";
import { requirePage, type ToolCall } from "../framework/tool-call.ts";
import { MAX_BATCH_OPS } from "../ops/deck-units.ts";
import { applyBatches, assertPlanHolds, inBatches, listedPages } from "../packs/deck-building.ts";
import { type RolePages, readChrome, readPagePlan, rolePagesOf } from "../packs/pack-files.ts";

const DESCRIPTION = `Build a whole deck in one call from a declarative plan: it creates the pages and fills them. Call it once, right after open_pptx on the untouched template copy, instead of prepare_slide_shell. Each page has a role and up to 12 blocks (text, bullets, callout, kpi, cards, and with the look of a pack also chart and table); their geometry follows from the template's content region and page style, and backgrounds become native fills rather than a flattened picture.

Pass contentRegion and canvas from template.json, and roleBackgrounds (the content of appearance/variants.json) unchanged. Register every background picture with register_asset first, and pass backgroundAssets, the map from asset_path to assetId. For a role-page template, first write page-plan.json beside the template.json copy, with one entry per page that has the same role, or give the pages their cells here: 3 to 9 for content pages, at least 4 distinct ones.

Check droppedBlocks and skippedBackgroundLayers in the result: what is listed there is not in the deck. Afterwards refine single pages with apply_ops or execute_slide_script.`;

const GUIDANCE = {
  incomplete:
    "Keep the pages already built. Composition only runs on the untouched template copy, so re-planning needs that copy reopened; refine the built pages with apply_ops or execute_slide_script.",
  skipped:
    "The skippedBackgroundLayers had no asset_path to assetId entry, so those pages show only their solid colour. Register each background with register_asset and compose again, or add the picture with apply_ops, where asset ids resolve too. Do not deliver a deck with such bookend pages without saying so.",
  dropped:
    "The droppedBlocks found no room in the content region and are NOT in the deck. Put their content on further pages with compose_slide or append_slide, or make room and add it with apply_ops.",
  faint: "The faintTexts can hardly be read. Give them another colour, or another ground, with apply_ops.",
  areas: "Area charts with several series became line charts, since areas would hide each other.",
};

const args = {
  pages: z.array(deckPlanPageSchema).min(1).max(60),
  contentRegion: contentRegionInputSchema.describe("chrome.contentRegion of template.json, in px of canvas."),
  canvas: deckCanvasSchema.describe("chrome.canvas of template.json."),
  roleBackgrounds: roleBackgroundsFileSchema
    .optional()
    .describe("The file that template.json names as roleBackgrounds."),
  backgroundAssets: z.record(z.string(), z.string()).optional().describe("From a layer's asset_path to its assetId."),
  rolePages: z
    .record(z.string().min(1), z.int().min(0))
    .optional()
    .describe("From role to 0-based template page; default: template.json's."),
  templatePageCount: z.int().min(1).optional().describe("Pages of the template copy; default: template.json's."),
  look: packLookSchema
    .optional()
    .describe(
      "How a pack dresses content. With it, texts go into the template's own places, and blocks share the page.",
    ),
  expectedRevision: revisionSchema.optional(),
};

type Request = z.infer<z.ZodObject<typeof args>>;

export const composeDeckTool = defineTool({
  name: "compose_deck",
  kind: "write",
  description: DESCRIPTION,
  args,
  async run(sent, call) {
    const request = withoutMarksIn(sent);
    const { before, pages, batchOps, pagePlanCells, skipped } = await plan(request, call).catch((error) => {
      if (error instanceof ToolRefusal) throw error;
      throw new ToolRefusal(`compose_deck failed: ${JSON.stringify({ error: serverErrorPayload(error) })}`);
    });
    const { batches, snapshot, error } = await applyBatches(call, before, batchOps, request.expectedRevision);
    const dropped = pages.flatMap(({ role, droppedBlocks }, slideIndex) =>
      droppedBlocks.map((block) => ({ slideIndex, role, ...block })),
    );
    const missing = { skippedBackgroundLayers: ifAny(skipped), droppedBlocks: ifAny(dropped) };
    const slides = listedPages(snapshot);
    if (error) {
      const fields = { status: "incomplete", batches, error, slides, ...missing, guidance: GUIDANCE.incomplete };
      return fail(JSON.stringify(fields) + call.metadata(snapshot));
    }
    const faint = faintTexts(snapshot);
    const isRedrawn = (block: ContentBlock) => block.kind === "chart" && isAreaDrawnAsLines(block);
    const notices = [
      skipped.length > 0 && GUIDANCE.skipped,
      dropped.length > 0 && GUIDANCE.dropped,
      faint.length > 0 && GUIDANCE.faint,
      request.pages.some(({ blocks }) => blocks.some(isRedrawn)) && GUIDANCE.areas,
    ].filter(Boolean);
    const fields = {
      status: "composed",
      batches,
      pages: pages.map(({ role, placement }, index) => ({ ...slides[index], role, placement })),
      pagePlanCells,
      ...missing,
      faintTexts: ifAny(faint),
      guidance: ifAny(notices)?.join(" "),
    };
    return ok(JSON.stringify(fields) + call.metadata(snapshot));
  },
});

interface ComposedPage extends Pick<PlannedPage, "role" | "placement" | "droppedBlocks"> {
  readonly ops: readonly OpRecord[];
  /** The role whose template page is used. By default, this is the page's own role. */
  readonly standsOn?: string;
}

interface Skipped {
  readonly slideIndex: number;
  readonly role: string;
  readonly assetPath: string;
}

/** Checks and plans everything. All errors occur here, before the first write. */
async function plan(request: Request, call: ToolCall) {
  const before = call.readSnapshot();
  const chrome = await readChrome(before.workingPath);
  const template = rolePagesOf(
    request.rolePages ?? chrome.roles?.rolePages,
    request.templatePageCount ?? chrome.roles?.templatePageCount,
  );
  assertIsTemplateCopy(before, template);
  const roles = request.pages.map(({ role }) => role);
  const pagePlan = template && (await pagePlanOf(request, before.workingPath));
  if (template) assertPlanHolds("compose_deck", validateDeckPagePlan(pagePlan, roles), request.look !== undefined);
  const cells = pagePlanCellsForDeck(pagePlan);

  const skipped: Skipped[] = [];
  const pages =
    template && request.look
      ? inPackLook(request, before, { template, look: request.look, cells })
      : stacked(request, call, before, { template, card: chrome.card, onSkip: (layer) => skipped.push(layer) });
  for (const [index, { role, ops }] of pages.entries()) {
    if (ops.length <= MAX_BATCH_OPS) continue;
    throw new ToolRefusal(
      `page ${index + 1} ("${role}") needs ${ops.length} ops, above the ${MAX_BATCH_OPS}-op atomic batch limit; split it into fewer or smaller blocks.`,
    );
  }
  const unknown = call.adapter.describeUnknownTexts(call.capability);
  if (unknown) throw new ToolRefusal(keepTheirs(unknown), { tellsChanges: true });
  // The ops of a page stay in a single batch, since they refer to each other.
  const sources = pages.map(({ role, standsOn = role }) => standsOn);
  const batchOps = inBatches([...structureOps(sources, template).map((op) => [op]), ...pages.map(({ ops }) => ops)]);
  return { before, pages, batchOps, skipped, pagePlanCells: unlessEmpty(cells) };
}

function pagePlanOf({ pages, look }: Request, workingPath: string | undefined) {
  if (look) return planOf(withCells(pages));
  return pages.some(({ cell }) => cell !== undefined) ? planOf(pages) : readPagePlan(workingPath);
}

function inPackLook(
  { pages, contentRegion, canvas }: Request,
  { slides, sizeEmu }: DeckSnapshot,
  pack: { readonly template: RolePages; readonly look: PackLook; readonly cells: Readonly<Record<string, number>> },
): ComposedPage[] {
  const region = contentRegionFraction(contentRegion, canvas);
  const designed = designedPages(pages, { ...pack, slides, region, size: sizeEmu });
  refuseWhere(
    designed.map(({ isUntitled }) => isUntitled),
    'has no title. Begin its blocks with {"kind":"text","role":"title","text":…}',
  );
  refuseWhere(
    designed.map(({ isCrowded }) => isCrowded),
    "says more than it has room for, even in small type. Shorten its texts, or make two pages of it",
  );
  return designed.map(({ ops, dropped, standsOn }, index) => {
    const { role = CONTENT_ROLE, blocks = [] } = pages[index] ?? {};
    const droppedBlocks = dropped.flatMap((blockIndex) => {
      const kind = blocks[blockIndex]?.kind;
      return kind ? [{ blockIndex, kind }] : [];
    });
    return { role, placement: "chrome", droppedBlocks, ops, standsOn };
  });
}

function refuseWhere(pages: readonly boolean[], what: string): void {
  const numbers = pages.flatMap((holds, index) => (holds ? [index + 1] : []));
  if (numbers.length > 0)
    throw new ToolRefusal(`Nothing was built: page ${numbers.join(", ")} ${what}, and call compose_deck again.`);
}

/**
 * Composes pages on a template that doesn't describe the looks of its content: blocks are stacked from the top down, in
 * the style of the template's first page.
 */
function stacked(
  request: Request,
  call: ToolCall,
  before: DeckSnapshot,
  pack: {
    readonly template: RolePages | undefined;
    readonly card: CardStyle | undefined;
    readonly onSkip: (layer: Skipped) => void;
  },
): ComposedPage[] {
  const { slide } = requirePage(before, 0);
  const canvas = { width: slide.widthPx, height: slide.heightPx };
  const plain = request.pages.map(({ role, blocks }) => ({ role, blocks: blocks.filter(isPlain) }));
  if (plain.some(({ blocks }, index) => blocks.length < (request.pages[index]?.blocks.length ?? 0))) {
    throw new ToolRefusal(
      "compose_deck builds charts and tables only with the look of a pack. Leave them out, and add them afterwards with add_chart_to_slide and add_table_to_slide.",
    );
  }
  const pages = planDeck(
    { pages: plain, roleBackgrounds: request.roleBackgrounds && { ...request.roleBackgrounds, canvas } },
    { contentRegion: contentRegionFraction(request.contentRegion, request.canvas) },
  );
  const style = withCardStyle(inferPageStyle(slide, inferDeckAccent(before.slides)), pack.card, pages);
  const roles = pages.map(({ role }) => role);
  if (!request.roleBackgrounds) assertNoBackgroundNeeded(roles, pack.template);
  return pages.map((page, slideIndex) => {
    const { role, background } = page;
    const onSkip = (assetPath: string) => pack.onSkip({ slideIndex, role, assetPath });
    const backgroundOps = roleBackgroundOps(slideIndex, background, request.backgroundAssets, onSkip);
    const ops = [
      ...call.inDeckUnits(backgroundOps, "canvas_px", before),
      ...plannedContentOps(slideIndex, page, before.sizeEmu, style),
    ];
    return { ...page, ops };
  });
}

function structureOps(roles: readonly string[], template: RolePages | undefined): OpRecord[] {
  if (template) return planDeckStructure({ ...template, roles }).ops;
  return roles.slice(1).map((_, slide) => ({ op: "duplicateSlide", target: { slide }, clearText: false }));
}

function assertIsTemplateCopy({ slides: { length } }: DeckSnapshot, template: RolePages | undefined): void {
  if (length === (template?.templatePageCount ?? 1)) return;
  const [source, copy] = template
    ? [`${template.templatePageCount}-page role-page chrome template copy`, "模板副本"]
    : ["single chrome page", "单页模板副本"];
  throw new ToolRefusal(
    `compose_deck builds a whole deck from the ${source}; this deck has ${length} pages. 请先 open_pptx 授权范围内的${copy}（template.pptx），再调用 compose_deck。不要 undo 已建壳的页面（壳里带着面板等家具，undo 掉就补不回来）：用 open_pptx / switch_file 打开模板副本，或干脆跳过建壳直接 compose_deck。`,
  );
}

function withCardStyle(style: PageStyle, packCard: CardStyle | undefined, pages: readonly PlannedPage[]): PageStyle {
  const card = style.card ?? packCard;
  if (card) return { ...style, card };
  const carded = pages
    .flatMap(({ blocks }) => blocks)
    .filter(({ block }) => block.kind === "cards" || block.kind === "kpi");
  if (carded.length === 0) return style;
  throw new ToolRefusal(
    `compose_deck 无法确定卡片样式：铬层页没有可识别的面板，template.json 也没有 chrome.primitives.panel，${carded.length} 个 cards / kpi 块会退化成裸文字（成稿看起来像文字漂在白纸上）。请在模板包 template.json 的 chrome.primitives 里补一条 id=panel（fill + shape_geom），或改用 apply_ops 显式画面板。`,
  );
}

function assertNoBackgroundNeeded(roles: readonly string[], template: RolePages | undefined): void {
  const bare = [...new Set(roles)].filter(
    (role) => role !== CONTENT_ROLE && !Object.hasOwn(template?.rolePages ?? {}, role),
  );
  if (bare.length === 0) return;
  throw new ToolRefusal(
    `compose_deck 缺少 roleBackgrounds：${bare.join("、")} 这些页会退回铬层（结果里 placement 为 "chrome"），没有照片和渐变蒙版。请把 template.json 的 roleBackgrounds 指向的文件（appearance/variants.json）原样传入；只需要铬层的页面请把 role 写成 "content"。`,
  );
}
