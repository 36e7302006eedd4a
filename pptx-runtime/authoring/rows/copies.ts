/** Builds a new entry of a row as a copy of one that is there, with the agent's words. */
import { groupBy } from "../../../shared/index.ts";
import { areaOf, bestBy, centreInside, hasText, type NodeInfo, nodeIndex } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { isSameColor } from "../drawn/peer-looks.ts";
import { boxesOf, runsOf, textOf } from "../drawn/sent-texts.ts";
import { copying, membersOf, offsetOf, placing, showsImage } from "./batch.ts";
import { readableOn } from "./colors.ts";
import { cropping } from "./filling-pictures.ts";
import {
  iconName,
  iconsOf,
  inFrameOf,
  inPlace,
  isIconIn,
  isInShape,
  movedAlong,
  ownIcons,
  regrouped,
  repeatedNotice,
} from "./icons.ts";
import { type Drawn, type Leaf, leavesOf } from "./joining.ts";
import { boxAsSent, boxAt, headingsIn, type NewRow } from "./layout.ts";
import { headingAt, isNumberedHeading } from "./numbers.ts";
import { partsOf } from "./row.ts";
import { hasWords, type Part, turned } from "./series.ts";
import { barsOf, isContent, marksNotice, placeName } from "./shown-values.ts";
import type { EntryText } from "./sizes.ts";
import { wordsFor } from "./words.ts";

/** The paragraphs of a heading with the number of its entry's place, if it begins with another one. */
function countedAt(paragraphs: readonly Record<string, unknown>[], place: number): readonly Record<string, unknown>[] {
  const [first = {}, ...others] = paragraphs;
  const [run, ...runs] = runsOf(first);
  const text = String(run?.text ?? "");
  return isNumberedHeading(text)
    ? [{ ...first, runs: [{ ...run, text: headingAt({ text }, place) }, ...runs] }, ...others]
    : paragraphs;
}

export interface Copy {
  /** What the ops that draw the entry become. */
  readonly ops: ReadonlyMap<OpRecord, OpRecord>;
  /** Ops that run before and after those of the agent, in the engine's units. */
  readonly making: readonly OpRecord[];
  readonly shaping: readonly OpRecord[];
  /** Ops that run after all others, since they give groups another id. */
  readonly regrouping: readonly OpRecord[];
  readonly texts: readonly EntryText[];
  readonly notice: string;
  /** How ops name an element of the entry. */
  nameOf(part: Part): string;
}

/** How ops name an element of the copy. */
interface Address {
  readonly el: string;
  readonly group?: string;
}

/** Copies the entry that is the model for the one with this index, or only those of its parts that are `lacking`. */
export function copyOf(next: NewRow, drawn: readonly Drawn[], index: number, lacking?: readonly Part[]): Copy {
  const { row, batch, entries } = next;
  const { page, slide, sent } = batch;
  const at = entries[index]?.at ?? 0;
  const leaves = leavesOf(row, at, batch).filter(({ part }) => !lacking || lacking.includes(part));
  // What all entries say, such as the word on a button, the new one says as well.
  const others = row.entries.flatMap((_, entry) => (entry === at ? [] : leavesOf(row, entry, batch)));
  const isCommon = ({ info, role }: Leaf) =>
    others.some((leaf) => leaf.role === role) &&
    others.every((leaf) => leaf.role !== role || leaf.info.text === info.text);
  const common = new Set(leaves.filter(isCommon).map(({ info }) => info));
  const parts = [...(lacking ?? partsOf(row, at))].sort((a, b) => a.depth - b.depth);
  const placeOf = (part: Part, info = part.info) => boxAt(next, part, info, index);

  // Each part is made by the first op that is like it, so that the agent's reference to that op holds.
  const leafOf = ({ role }: Drawn) => leaves.find((leaf) => leaf.role === role);
  const partOf = (own: Drawn) => leafOf(own)?.part ?? parts[0];
  const icons = lacking ? [] : ownIcons(row, at, batch);
  const besideIt = boxesOf(sent).filter(([op]) => !drawn.some((own) => own.op === op));
  const covered = (lacking ? [] : iconsOf(row, at, batch)).flatMap((icon) => {
    const [from, to] = [turned(boxAsSent(next, icon, index), row.axis), placeOf(icon.part, icon.info)];
    // A symbol that is a text gets the looks of the others. What all entries share is only replaced by words.
    const isMeant = ({ op, role }: Drawn) =>
      role === icon.role &&
      !hasText(icon.info) &&
      (icons.some(({ info }) => info === icon.info) || hasWords({ text: textOf(op.paragraphs) }));
    const joined = boxesOf(drawn.filter(isMeant).map(({ op }) => op));
    const ops = [...besideIt, ...joined].filter(([, box]) => centreInside(box, from));
    return ops.map(([op, box]) => {
      const place = isIconIn(op, box, from) ? movedAlong(box, from, to) : undefined;
      return { op, icon, place };
    });
  });
  const sentIcons = covered.flatMap(({ place, ...own }) => (place ? { ...own, place } : []));
  /** The sent photos that replace the image in a copy of the neighbour's, which has the shape of all photos. */
  const photos = sentIcons.filter(
    ({ op, icon }) =>
      op.op === "addPicture" &&
      isInShape(icon.info, batch) &&
      icon.part.info === icon.info &&
      sentIcons.filter((own) => own.icon.info === icon.info).length === 1,
  );
  const makers = new Map<Part | undefined, OpRecord>();
  const shapes = drawn.filter(({ op }) => !sentIcons.some((own) => own.op === op));
  const { words: sentWords, notice } = wordsFor(next, shapes, leaves, index);
  const heading = next.numbers ? undefined : headingsIn(row, batch)?.[at];
  const words = new Map(
    [...sentWords].map(([info, lines]) => [info, info === heading ? countedAt(lines, index) : lines] as const),
  );
  const texts = new Map(leaves.map(({ info, role }) => [role, textOf(words.get(info))]));
  const bars = barsOf(next, leaves, texts, drawn);
  const boxOf = (part: Part, info = part.info) => bars.boxOf(info, placeOf(part, info));
  for (const own of shapes) if (!makers.has(partOf(own))) makers.set(partOf(own), own.op);

  const written = new Set(leaves.filter((leaf) => isContent(leaf, row, batch)).map(({ info }) => info));
  // The agent may leave out a text, or draw an icon of its own.
  const isWanted = (part: Part) => {
    if (covered.some(({ icon }) => icon.info === part.info)) return false;
    if (makers.has(part) || !written.has(part.info)) return true;
    return words.has(part.info) || common.has(part.info);
  };
  const copied = parts.filter(isWanted);

  const firstOp = drawn[0] ? sent.indexOf(drawn[0].op) : 0;
  const nameOf = (part: Part) =>
    String(makers.get(part)?.clientRef ?? `entry-${page.slideId}-${firstOp}-${parts.indexOf(part)}`);
  const addressOf = (part: Part, info: NodeInfo): Address => {
    const name = `@${nameOf(part)}`;
    return info === part.info ? { el: name } : { el: `${name}/${info.id}`, group: name };
  };
  const copyingOp = (part: Part) => copying(batch, part.info, boxOf(part), nameOf(part));

  const opFor = (own: Drawn): OpRecord => {
    const [part, info] = [partOf(own), leafOf(own)?.info];
    if (!part) return own.op;
    const box = offsetOf(boxOf(part, info));
    if (makers.get(part) === own.op) return { ...copyingOp(part), offset: offsetOf(boxOf(part)) };
    // An earlier op has copied the whole group.
    const { el, ...group } = addressOf(part, info ?? part.info);
    return { op: "setTransform", target: { slide, el }, ...group, ...(group.group ? { absBox: box } : { box }) };
  };

  const filled = (part: Part, info: NodeInfo): OpRecord[] => {
    const address = addressOf(part, info);
    const { el, ...group } = address;
    const paragraphs =
      words.get(info) ?? (written.has(info) && !common.has(info) ? [{ runs: [{ text: "" }] }] : undefined);
    return [
      placing(batch, info, boxOf(part, info), address),
      ...cropping(batch, info, boxOf(part, info), address),
      ...(paragraphs ? [{ op: "setText", target: { slide, el }, ...group, paragraphs }] : []),
    ];
  };
  const textIn = ({ info, part, role }: Leaf): EntryText[] => {
    const lines = copied.includes(part) ? words.get(info)?.map((paragraph) => textOf([paragraph])) : undefined;
    return lines ? [{ role, info, lines, box: boxOf(part, info), address: addressOf(part, info) }] : [];
  };

  const isSentForLetters = (color: string, among = drawn) =>
    among.some(({ op }) =>
      JSON.stringify(op.paragraphs ?? [])
        .toUpperCase()
        .includes(`"COLOR":"${color.toUpperCase()}"`),
    );

  const nodes = nodeIndex(page);
  /** A shape with a gradient has no single colour, but gets the one that was sent for it. */
  const isPainted = ({ id, fill }: NodeInfo) => {
    const node = nodes.get(id);
    return fill !== undefined || (node !== undefined && isShapeNode(node) && node.fill.kind === "gradient");
  };

  /** A colour that the agent has chosen, and that the copied entry doesn't have. */
  const inSentColor = ({ op: { fill }, role }: Drawn): OpRecord[] => {
    const grounds = leaves.filter(({ info, part }) => isPainted(info) && (copied.includes(part) || makers.has(part)));
    // If the entries differ in the colour of a part, such as that of their headings, this is the one that is meant.
    const isOwn = ({ info, role: its }: Leaf) =>
      others.some((leaf) => leaf.role === its && leaf.info.fill !== info.fill);
    const largest = (among: readonly Leaf[]) => bestBy(among, ({ info }) => areaOf(info));
    const ground = grounds.find((leaf) => leaf.role === role) ?? largest(grounds.filter(isOwn)) ?? largest(grounds);
    // A picture has no colour that could be another one.
    const isPicture = leaves.some((leaf) => leaf.role === role && showsImage(leaf.info, batch));
    if (isPicture || typeof fill !== "string" || !ground || grounds.some(({ info }) => isSameColor(info.fill, fill)))
      return [];
    const opOn = ({ part, info }: Leaf, op: OpRecord) => {
      const { el, ...group } = addressOf(part, info);
      return { ...op, target: { slide, el }, ...group, themed: true };
    };
    const on = leaves.filter(
      ({ info, part }) => words.has(info) && copied.includes(part) && centreInside(info, ground.info),
    );
    // A figure or heading beside a band often has its colour.
    const hasItsColor = ({ info, role: its }: Leaf) =>
      !centreInside(info, ground.info) &&
      row.entries.every((_, entry) => {
        const own = leavesOf(row, entry, batch);
        const [text, band] = [its, ground.role].map((each) => own.find((leaf) => leaf.role === each)?.info);
        return text?.textColor !== undefined && isSameColor(text.textColor, band?.fill);
      });
    const isLegible = ({ info }: Leaf) => {
      const under = bestBy(
        grounds.filter((leaf) => leaf.info !== info && centreInside(info, leaf.info)),
        (leaf) => -areaOf(leaf.info),
      );
      return isSentForLetters(fill) || readableOn(under?.info.fill ?? "#FFFFFF", fill) === undefined;
    };
    const alike = leaves.filter(
      (leaf) => hasText(leaf.info) && copied.includes(leaf.part) && hasItsColor(leaf) && isLegible(leaf),
    );
    return [
      opOn(ground, { op: "setFill", fill }),
      ...alike.map((leaf) => opOn(leaf, { op: "setFont", font: { color: fill } })),
      ...on.flatMap((leaf) => {
        const { textColor = "" } = leaf.info;
        const own = drawn.filter(({ role: its }) => its === leaf.role);
        const color = readableOn(fill, textColor, isSentForLetters(textColor, own));
        return color ? opOn(leaf, { op: "setFont", font: { color } }) : [];
      }),
    ];
  };

  const unmade = copied.filter((part) => !makers.has(part));
  const lowestMade = parts.findIndex((part) => makers.has(part));
  const isBelow = (part: Part) => lowestMade < 0 || parts.indexOf(part) < lowestMade;
  const besides =
    copied.length > shapes.length ? " It also has what they have besides: their icons, numbers or lines." : "";
  const repeated = icons.filter(({ info }) => !words.has(info) && !sentIcons.some(({ icon }) => icon.info === info));
  const repeatedIcons = repeated.map(({ part, info }) => ({ info, box: boxOf(part, info) }));
  const standing = leaves.filter(({ part }) => copied.includes(part));
  const boxOfLeaf = ({ part, info }: Leaf) => boxOf(part, info);
  // What only some of the others have may be left out.
  const isUsual = ({ part }: Leaf) => row.slots.some((slot) => slot.includes(part) && slot.every(Boolean));
  const isOpen = ({ info }: Leaf) => written.has(info) && !words.has(info) && !common.has(info);
  const open = leaves.filter((leaf) => isOpen(leaf) && isUsual(leaf));
  const openNotice =
    open.length > 0
      ? ` It lacks the texts that the others have: add its own ${open.map((leaf) => placeName(boxOfLeaf(leaf))).join(" and ")}.`
      : "";
  const valuesNotice = bars.noticeOn(standing, boxOfLeaf) + marksNotice(row, batch, standing, boxOfLeaf);
  return {
    ops: new Map([
      ...shapes.map((own) => [own.op, opFor(own)] as const),
      ...sentIcons.map(({ op, icon, place }) => [op, inPlace(op, place, batch, icon.info.fill)] as const),
      ...photos.map(({ op, icon: { part, info } }) => {
        const photo = copying(batch, info, boxOf(part), iconName(op, batch));
        return [op, { ...photo, offset: offsetOf(boxOf(part)) }] as const;
      }),
    ]),
    making: unmade.filter(isBelow).map(copyingOp),
    shaping: [
      ...unmade.filter((part) => !isBelow(part)).map(copyingOp),
      ...photos.map(({ op, icon }) => inFrameOf(`@${iconName(op, batch)}`, boxOf(icon.part), op)),
      ...copied.flatMap((part) => [part.info, ...membersOf(part.info, batch)].flatMap((info) => filled(part, info))),
      ...shapes.flatMap(inSentColor),
    ],
    regrouping: copied.flatMap((part) => {
      const own = groupBy(
        sentIcons.filter(({ icon }) => icon.part === part),
        ({ icon }) => icon.info,
      );
      const names = [...own].map(([info, icons]) => [info, icons.map(({ op }) => `@${iconName(op, batch)}`)] as const);
      return own.size > 0 ? regrouped(batch, part.info, new Map(names), (info) => addressOf(part, info).el) : [];
    }),
    texts: leaves.flatMap(textIn),
    nameOf,
    notice: lacking
      ? `ops[${firstOp}] became the text that an entry of a row lacked.`
      : `ops[${firstOp}] joined a row, and was built like the entries beside it.${besides}${repeatedNotice(repeatedIcons, batch)}${valuesNotice}${openNotice}${notice}`,
  };
}
