/** The engine's named ops, for whatever has no tool of its own. */
import { z } from "zod";
import { collectNodeInfos, formatPhraseLeft } from "../../../../pptx-runtime/analysis/index.ts";
import type { CanonicalOp, RenderSlide, SlidesArg } from "../../../../pptx-runtime/contract/index.ts";
import { underRunTimeIds } from "../../../../pptx-runtime/layout-script/index.ts";
import { countedAsSent, OP_DOCS, opUsage, targetOf } from "../../../../pptx-runtime/ops/portable.ts";
import { isRecord } from "../../../../shared/index.ts";
import { api } from "../../editor/index.ts";
import { allowedIds, idsOfEntries, renamedIds, scopedNodes } from "../scope.ts";
import { auditChange } from "./audit.ts";
import { besideCompanions, noteCompanions } from "./companions.ts";
import { t } from "./labels.ts";
import { rewriting } from "./read-texts.ts";
import { defineTool, edit, jsonText, noteChanged, parsed, readSlide, requireInScope, type ToolCall } from "./tool.ts";

/** Ops that take bytes, which a model doesn't have. */
const WITH_BYTES = ["addPicture", "addMedia"];
const WITH_LAYOUT = ["addSlideWithLayout", "setSlideLayout"];

const OP_NAMES = Object.entries(OP_DOCS)
  .filter(([name, doc]) => doc.aiCallable !== false && !doc.pending && !WITH_BYTES.includes(name))
  .map(([name]) => name);

/** The elements of a slide that an op changes. An op on a slide, a master or the deck has none. */
function elementsOf(op: CanonicalOp, slideIndex: number): readonly string[] {
  if (!("target" in op && "slide" in op.target && op.target.slide === slideIndex)) return [];
  if ("els" in op) return op.els;
  return "el" in op.target ? [op.target.el] : [];
}

/** Applies a model's drawing in the deck's own looks. Its lengths are in pixels. */
export async function drawOps(sent: SlidesArg<"planDrawing">, call: ToolCall): Promise<string> {
  const given = await besideCompanions(sent, call);
  if (given.length === 0) return "Nothing was added: the new entry of the row came with this element.";
  const { ops, ownFrom, notices } = await api.planDrawing(given, await selectedBeside(given, call));
  const own = ops.slice(ownFrom, ownFrom + given.length);
  const isInScope = await limitOf(own, call);
  // The plan may also move neighbours, which the person hasn't selected. After a deletion, they close the gap.
  const isAllowed = (op: CanonicalOp) => own.includes(op) || own.some(isDeletion) || isInScope(op);
  const applied = ops.filter(isAllowed);
  const answer = await applyOps(applied, call, ops.slice(0, ownFrom).filter(isAllowed).length, given.length);
  // Notices may be about the ops that were left out.
  return [answer, ...(applied.length === ops.length ? notices : [])].join("\n");
}

/** The selected elements on the slide of an element that is drawn without a place, whose row it then continues. */
async function selectedBeside(given: SlidesArg<"planDrawing">, { turn }: ToolCall): Promise<string[]> {
  const selection = turn.request.selection?.elements;
  const open = given.find(({ op, offset }) => op === "addElement" && offset === undefined);
  const slide = isRecord(open?.target) ? open.target.slide : undefined;
  if (!selection || typeof slide !== "number") return [];
  return scopedNodes(selection, await readSlide(slide)).map(({ sourceId }) => sourceId);
}

const isDeletion = ({ op }: CanonicalOp) => op === "deleteElement";

/**
 * Returns which ops a request may apply besides the model's own. These are refused if they reach beyond the request's
 * scope. But if they delete an element of it, they may delete the rest of its card or entry as well.
 */
async function limitOf(own: readonly CanonicalOp[], call: ToolCall): Promise<(op: CanonicalOp) => boolean> {
  const { scope, slideIndex } = call.turn;
  if (!scope) return () => true;
  const slide = await readSlide(slideIndex);
  const deleted = own.filter(isDeletion).flatMap((op) => elementsOf(op, slideIndex));
  const entries = idsOfEntries(scope, slide, deleted);
  for (const op of own) {
    const ids = elementsOf(op, slideIndex);
    const isOfEntry = isDeletion(op) && ids.length > 0 && ids.every((id) => entries.has(id));
    if (!isOfEntry) requireInScope(call, slide, ids);
  }
  const allowed = allowedIds(scope, slide);
  return (op) => {
    const ids = elementsOf(op, slideIndex);
    return ids.length > 0 && ids.every((id) => allowed.has(id));
  };
}

/** Applies all of the ops, or none. The model's own ones begin at `ownFrom`, and a failure is counted from there. */
async function transact(ops: readonly CanonicalOp[], ownFrom: number, keepsOthers: boolean) {
  const answer = await api.applyTxn({ ops: [...ops], isolation: "atomic", isByModel: true, keepsOthers });
  if (answer.applied) return answer;
  const failures = answer.failures?.map(({ index, error }) => `ops[${index}]: ${error}`) ?? [];
  throw new Error(countedAsSent(["Nothing was applied.", ...failures].join("\n"), ownFrom));
}

/** Applies ops whose lengths are in the file's own units, and tells the model what has changed. */
export async function applyOps(
  ops: readonly CanonicalOp[],
  call: ToolCall,
  ownFrom = 0,
  ownCount = ops.length,
): Promise<string> {
  const { scope, slideIndex } = call.turn;
  const scoped = scope && (await readSlide(slideIndex));
  const before = await slidesAt(
    ops.map((op) => ("target" in op && "slide" in op.target ? op.target.slide : undefined)),
  );
  const answer = await edit(call, () => transact(ops, ownFrom, scope !== undefined));
  if (scoped) for (const op of ops) noteChanged(call, scoped, elementsOf(op, slideIndex));
  // An op on a table, a chart or a group gives elements new ids, which the model needs for its next call.
  const after = await slidesAt([...before.keys()]);
  const touched = [...before].flatMap(([index, was]) => {
    const is = after.get(index);
    return is && is.slideId === was.slideId ? [{ index, was, is, renamed: renamedIds(was, is) }] : [];
  });
  const infos = touched.flatMap(({ is }) => collectNodeInfos(underRunTimeIds(is)));
  const createdBy = answer.records.map((record) => record.created ?? []);
  const own = { from: ownFrom, to: ownFrom + ownCount };
  noteCompanions(
    call,
    touched.map(({ is }) => is),
    ops,
    createdBy,
    own,
  );
  const created = createdBy.flat().map((id) => {
    const info = infos.find((one) => one.id === id);
    const [x, y, w, h] = info ? [info.x, info.y, info.w, info.h].map(Math.round) : [];
    return info ? `${id} (x ${x}, y ${y}, ${w}×${h})` : id;
  });
  const renamed = new Map(touched.flatMap((slide) => [...slide.renamed]));
  call.turn.textTargetIds = call.turn.textTargetIds.map((id) => renamed.get(id) ?? id);
  const audits = touched.map(async ({ index, was, is }) => {
    const audit = await auditChange(call, was, is);
    return touched.length > 1 ? `slideIndex ${index}: ${audit}` : audit;
  });
  return [
    `Applied ${ops.length} op(s).${created.length > 0 ? ` Created ${created.join(", ")}.` : ""}`,
    ...(renamed.size > 0
      ? [`Element ids have changed: ${[...renamed].map((ids) => ids.join(" is now ")).join(", ")}.`]
      : []),
    ...(await phrasesLeft(ops)),
    ...(await Promise.all(audits)),
  ].join("\n");
}

/** Names the places that still show a phrase which was to be replaced in the whole deck. */
async function phrasesLeft(ops: readonly CanonicalOp[]): Promise<string[]> {
  const replaced = ops.flatMap((op) =>
    op.op === "findReplace" && !op.firstOnly && op.slideIndex === undefined && op.elementId === undefined ? op : [],
  );
  if (replaced.length === 0) return [];
  const slides = ((await api.getRenderSlides()) ?? []).map(underRunTimeIds);
  return replaced.flatMap((op) => formatPhraseLeft(slides, op) ?? []);
}

/** The slides at these positions. An op may name one that an earlier op has yet to add, which is left out. */
async function slidesAt(indexes: readonly unknown[]): Promise<Map<number, RenderSlide>> {
  const slides = new Map<number, RenderSlide>();
  for (const index of new Set(indexes)) {
    if (typeof index === "number")
      await readSlide(index).then(
        (slide) => slides.set(index, slide),
        () => {},
      );
  }
  return slides;
}

/** Describes an op. It refers to a list of layouts below, since the panel lacks the tool that tells their paths. */
function usageOf(name: string): string | undefined {
  return opUsage(name)?.replace(/(?:returned by|from) read_template_structure/, "from the list below");
}

const describe = defineTool({
  name: "describe_ops",
  label: t.describeOps,
  description: `The fields of ops for apply_ops. The ops: ${OP_NAMES.join(", ")}.`,
  input: z.object({ names: z.array(z.string()).min(1) }),
  async run({ names }) {
    const usages = names.map((name) => (OP_NAMES.includes(name) && usageOf(name)) || `${name} does not exist.`);
    const layouts = names.some((name) => WITH_LAYOUT.includes(name)) ? (await api.getLayouts())?.layouts : undefined;
    const listed = (layouts ?? []).map(({ name, path, design }) => {
      const whose = design && path.startsWith("ppt/") ? ` of the design "${design}"` : "";
      return `Layout "${name}"${whose}: layoutPath ${path}`;
    });
    return [...usages, ...new Set(listed)].join("\n");
  },
});

const opList = z
  .array(z.object({ op: z.string() }).catchall(z.json()))
  .min(1)
  .max(100);

/** The elements whose texts an op replaces. */
function rewrittenBy(op: z.infer<typeof opList>[number]) {
  const { slide, el: id } = targetOf(op);
  return (op.paragraphs ?? op.text) !== undefined && typeof slide === "number" && typeof id === "string"
    ? { slide, id }
    : [];
}

const apply = defineTool({
  name: "apply_ops",
  label: t.applyOps,
  description:
    'Applies ops as one edit. Each is {op, target: {slide: its index, el?}, ...its fields}; deck ops have no target. An op that creates an element may name it by clientRef, and later ones address it as "@name".',
  input: z.object({ ops: jsonText.describe("The list of ops, as JSON text") }),
  run({ ops }, call) {
    const given = parsed(opList, JSON.parse(ops));
    return rewriting(given.flatMap(rewrittenBy), () => drawOps(given, call));
  },
});

export const OP_TOOLS = [describe, apply];
