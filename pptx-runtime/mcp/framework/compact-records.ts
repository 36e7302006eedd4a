/** Describes applied ops to an agent, with the ids of elements that the read tools show. */
import { compact, getOrCreate, isRecord } from "../../../shared/index.ts";
import { collidingToolIds, projectedNodeId } from "../../analysis/index.ts";
import { type AppliedRecord, REGISTRY, targetOf } from "../../ops/index.ts";
import type { RenderNode } from "../../render/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import type { Written } from "../adapter/writes.ts";

type Pages = Pick<DeckSnapshot, "slides" | "slideIds">;

/** Converts an element's id. `page` is a slide id or an index. An id that isn't on the page is returned unchanged. */
type ProjectId = (id: string, page: unknown) => string;

const NO_PAGES: Pages = { slides: [], slideIds: [] };

export function elementIdProjector({ slides, slideIds }: Pages): ProjectId {
  const byPage = new Map<object, Map<string, string>>();
  return (id, page) => {
    const slide = slides[typeof page === "number" ? page : slideIds.indexOf(String(page))];
    return (slide && getOrCreate(byPage, slide, () => visibleIds(slide.nodes)).get(id)) ?? id;
  };
}

function visibleIds(nodes: readonly RenderNode[]): Map<string, string> {
  const collided = collidingToolIds(nodes);
  const ids = new Map<string, string>();
  const note = (node: RenderNode) => {
    const visible = projectedNodeId(node, collided);
    const aliases = [node.durableId, ...(node.durableAliases ?? [])];
    ids.set(node.sourceId, visible);
    for (const alias of aliases) if (alias && !collided.has(alias)) ids.set(alias, visible);
    if (node.type === "group") node.children.forEach(note);
  };
  nodes.forEach(note);
  return ids;
}

export function recordsOf({ mutation, snapshot }: Written): object[] {
  return compactRecords(mutation.transaction.records, snapshot);
}

export function compactRecords(records: readonly AppliedRecord[] = [], pages = NO_PAGES): object[] {
  const project = elementIdProjector(pages);
  return records.map((record) => {
    const { op, notice, slideId, created, reference, after } = record;
    const onPage = (id: string) => project(id, slideId ?? targetOf(op).slide);
    return compact({
      op: op.op,
      notice,
      slideId,
      created: created?.map(onPage),
      reference: reference && { name: reference.name, id: onPage(reference.id) },
      stateAfter: REGISTRY.get(op.op)?.answersState ? after : undefined,
      warnings: op.op === "setChartText" && isRecord(after) ? after.warnings : undefined,
      textTargets: textTargetsOf(record)?.map((target) => ({ elementId: onPage(String(targetOf(op).el)), ...target })),
    });
  });
}

function textTargetsOf(record: AppliedRecord): object[] | undefined {
  const { op } = record;
  if (op.op === "setText") return [{}];
  if (op.op === "setTableCell" && op.paragraphs) return [{ tableCell: { row: op.row, col: op.col } }];
  return affectedChartTexts(record)?.map((chartText) => ({ chartText }));
}

/** The texts of a chart that an edit has changed. There may be several if they come from one cell. */
export function affectedChartTexts({ op, after }: AppliedRecord): unknown[] | undefined {
  return op.op === "setChartText" && isRecord(after) && Array.isArray(after.affectedText)
    ? after.affectedText
    : undefined;
}

/** The first element that the first op of this name has created, with the id that the agent can use. */
export function createdBy(opName: string, { mutation, snapshot }: Written): string | undefined {
  const record = mutation.transaction.records?.find(({ op }) => op.op === opName);
  const id = record?.created?.[0];
  return id && elementIdProjector(snapshot)(id, record?.slideId);
}
