/** Finds the targets of ops. If one is missing, the error tells the sender what there is instead. */
import { getOrCreate, isOneOf } from "../../shared/index.ts";
import {
  type ElementType,
  editChildAsElement,
  elementDurableId,
  type GroupElement,
  groupChildDurableIds,
  listMasterParts,
  matchesElementRef,
  type OpenedPptx,
  parseMasterPart,
  type SlideElement,
  type SlideModel,
  slideDurableId,
} from "../file/index.ts";
import { isNonEmptyText } from "./fields.ts";
import { GuidedError, needs, refusal } from "./guided-error.ts";
import { type OpContext, type OpRecord, targetOf } from "./op.ts";

export interface SlideTarget {
  /** The slide's index, or -1 for a master or layout. */
  readonly index: number;
  readonly slide: SlideModel;
}

/** The element records whose `type` can be one of `Type`. */
type ElementOf<Type extends ElementType> = SlideElement & { type: Type };

export interface ElementTarget<Type extends ElementType = ElementType> extends SlideTarget {
  readonly el: ElementOf<Type>;
}

export interface ChildTarget extends SlideTarget {
  readonly group: GroupElement;
  /** The child's id, or the reference as it was sent if the group has no such child. */
  readonly childId: string;
}

interface TargetOptions<Type extends ElementType = ElementType> {
  /** The types of top-level elements that the op supports. All if it is missing. */
  readonly types?: readonly Type[];
  /** Whether the op can edit a master or a layout. */
  readonly allowPart?: boolean;
  /** Whether the op can edit a child of the group that it names. */
  readonly takesGroup?: boolean;
}

/**
 * The index of the last slide found. One edit looks for the same slide again and again, in forks of one deck, and only
 * the first search reads the list.
 */
let lastFoundAt = -1;

/** The index of the slide to which an index or a durable slide id refers. Undefined if there is none. */
export function slideIndexOf({ deck }: OpenedPptx, ref: unknown): number | undefined {
  if (typeof ref === "number") return deck.slides[ref] ? ref : undefined;
  if (typeof ref !== "string") return undefined;
  const isNamed = (slide: SlideModel | undefined) => slide !== undefined && slideDurableId(slide) === ref;
  if (!isNamed(deck.slides[lastFoundAt])) lastFoundAt = deck.slides.findIndex(isNamed);
  return lastFoundAt < 0 ? undefined : lastFoundAt;
}

/** The master or layout that the op addresses in place of a slide. */
export function targetedPart(op: OpRecord): string | undefined {
  const { part } = targetOf(op);
  return isNonEmptyText(part) ? part : undefined;
}

export function resolveSlide(ctx: OpContext, op: OpRecord, { allowPart }: TargetOptions = {}): SlideTarget {
  const part = targetedPart(op);
  if (part && allowPart) return { index: -1, slide: resolvePart(ctx, op, part) };
  if (part)
    throw new GuidedError(`op "${op.op}" cannot target a master/layout part — address a slide via target.slide.`);

  const { slides } = ctx.opened.deck;
  const ref = targetOf(op).slide;
  const index = slideIndexOf(ctx.opened, ref) ?? -1;
  const slide = slides[index];
  if (slide) return { index, slide };
  if (typeof ref === "string")
    throw refusal(op, `no slide "${ref}". Available: [${slides.map(slideDurableId).join(", ")}]`);
  if (typeof ref === "number") throw refusal(op, `slide index ${ref} is out of range (0-${slides.length - 1})`);
  throw needs(op, `target.slide (a 0-based index or a durable "s_<n>" id; this deck has ${slides.length} slide(s))`);
}

function resolvePart(ctx: OpContext, op: OpRecord, path: string): SlideModel {
  const part = getOrCreate(ctx.parts, path, () => {
    const paths = listMasterParts(ctx.opened.archive).map(({ partPath }) => partPath);
    if (!paths.includes(path)) throw refusal(op, `no master/layout part "${path}". Available: [${paths.join(", ")}]`);
    const parsed = parseMasterPart(ctx.opened.archive, path);
    if (!parsed) throw refusal(op, `part "${path}" could not be parsed`);
    return parsed;
  });
  ctx.touchedParts.add(path);
  return part;
}

/** Finds a top-level element by any form of its id. An exact id has priority over the alias of an earlier element. */
export function findElementByRef({ elements }: SlideModel, ref: string): SlideElement | undefined {
  return elements.find(({ id }) => id === ref) ?? elements.find((element) => matchesElementRef(element, ref));
}

export function resolveElement<Type extends ElementType = ElementType>(
  ctx: OpContext,
  op: OpRecord,
  options: TargetOptions<Type> = {},
): ElementTarget<Type> {
  const { index, slide } = resolveSlide(ctx, op, options);
  const place = index < 0 ? `part "${slide.path}"` : `slide ${index}`;
  const { el: ref, group } = targetOf(op);
  if (!isNonEmptyText(ref)) throw needs(op, `target.el (an element id on ${place})`);
  const el = findElementByRef(slide, ref);
  if (!el) {
    const notes = [isNonEmptyText(group) && GROUP_NOTE, index >= 0 && whereInGroup(slide, ref, options)];
    const available = [`Available: [${listed(slide.elements)}]`, ...notes.filter(Boolean)].join(". ");
    throw refusal(op, `no element "${ref}" on ${place}. ${available}`);
  }
  if (hasType(el, options.types)) return { index, slide, el };
  const wanted = options.types?.join("/");
  const remedy =
    op.op === "setText" && el.type === "table" ? " A table's texts are set cell by cell: use setTableCell." : "";
  throw new GuidedError(`op "${op.op}" targets a ${el.type} element — it only works on ${wanted} elements.${remedy}`);
}

const GROUP_NOTE =
  'note: group was passed inside target; group is an op-level field ({op, target:{slide,el}, group:"<id>"})';

/** Finds a child in the slide's groups. Undefined if none has it. */
function whereInGroup({ elements }: SlideModel, ref: string, { takesGroup }: TargetOptions): string | undefined {
  const group = elements.find((element) => element.type === "group" && findChild(element, ref));
  if (!group) return undefined;
  const id = elementDurableId(group) ?? group.id;
  const remedy = takesGroup ? `send the op again with group:"${id}" beside target` : "this op edits no group's child";
  return `"${ref}" is a child of group "${id}"; ${remedy}`;
}

function hasType<Type extends ElementType>(el: SlideElement, types?: readonly Type[]): el is ElementOf<Type> {
  return !types || isOneOf(el.type, types);
}

/** The ids of the top-level elements to which `refs` refer, without duplicates and in their order. */
export function resolveElementRefs(op: OpRecord, { slide, index }: SlideTarget, refs: readonly unknown[]): string[] {
  const ids = refs.map(String).map((ref) => {
    const element = slide.elements.find((candidate) => matchesElementRef(candidate, ref));
    if (element) return element.id;
    throw refusal(
      op,
      `no element "${ref}" (${refForm(ref)}) on slide ${index}. Use the id from get_deck_outline/read_slide; ` +
        `both e_<guid8> and e_<cNvPr> forms work. Available: [${listed(slide.elements)}]`,
    );
  });
  return [...new Set(ids)];
}

function refForm(ref: string): string {
  if (/^e_[0-9a-f]{8}$/.test(ref)) return "durable e_<guid8> form";
  return /^e_\d+$/.test(ref) ? "legacy e_<cNvPr> form" : "raw id form";
}

/** Moves the group from the op's target to the op, which is a working copy. Returns whether the op has a group then. */
export function hoistTargetGroup(op: OpRecord): boolean {
  const { group } = targetOf(op);
  if ((op.group ?? "") === "" && isNonEmptyText(group)) op.group = group;
  return Boolean(op.group);
}

/** The top-level group that the op's `group` names. */
export function resolveGroup(op: OpRecord, { slide, index }: SlideTarget): GroupElement {
  hoistTargetGroup(op);
  const ref = op.group;
  if (!isNonEmptyText(ref)) throw refusal(op, `"group" must be the group element's id`);
  const groups = slide.elements.filter((element) => element.type === "group");
  const group = groups.find((candidate) => matchesElementRef(candidate, ref));
  if (!group) throw refusal(op, `no group "${ref}" on slide ${index}. Available groups: [${listed(groups)}]`);
  return group;
}

/**
 * The id of a child. If the group has no such child, the reference is returned, so that the op can report that itself.
 */
export function resolveGroupChildId(group: GroupElement, ref: string): string {
  return findChild(group, ref)?.id ?? ref;
}

function findChild(group: GroupElement, ref: string): SlideElement | undefined {
  const durableIdOf = groupChildDurableIds(group);
  return group.children.find(
    (child) => child.id === ref || elementDurableId(child) === ref || durableIdOf(child) === ref,
  );
}

export function childOf({ group, childId }: ChildTarget): SlideElement | undefined {
  return group.children.find(({ id }) => id === childId);
}

/** Finds an element, or a group's child if the op names a `group`. Children can only be edited on slides. */
export function resolveElementOrChild<Type extends ElementType = ElementType>(
  ctx: OpContext,
  op: OpRecord,
  options: TargetOptions<Type> = {},
): ElementTarget<Type> | ChildTarget {
  if (!hoistTargetGroup(op)) return resolveElement(ctx, op, { ...options, takesGroup: true });
  const page = resolveSlide(ctx, op);
  const group = resolveGroup(op, page);
  return { ...page, group, childId: resolveGroupChildId(group, String(targetOf(op).el ?? "")) };
}

/** The id of the target in messages. */
export function targetId(target: ElementTarget | ChildTarget): string {
  return "el" in target ? target.el.id : target.childId;
}

/** Runs an edit for top-level elements on the target, even if that is a group's child. */
export function editTarget(
  target: ElementTarget | ChildTarget,
  edit: (slide: SlideModel, id: string) => boolean,
): boolean {
  if ("el" in target) return edit(target.slide, target.el.id);
  return editChildAsElement(target.slide, target.group.id, target.childId, (alone) => edit(alone, target.childId));
}

/** The element itself, or the group that holds the child. */
export function topLevelOf(target: ElementTarget | ChildTarget): SlideElement {
  return "el" in target ? target.el : target.group;
}

/** The id of the child's group. Undefined for a top-level element. */
export function groupIdOf(target: ElementTarget | ChildTarget): string | undefined {
  return "group" in target ? target.group.id : undefined;
}

function listed(elements: readonly SlideElement[]): string {
  const describe = (element: SlideElement) => {
    const durableId = elementDurableId(element);
    return durableId ? `${element.id} (${durableId})` : element.id;
  };
  return elements.map(describe).join(", ");
}
