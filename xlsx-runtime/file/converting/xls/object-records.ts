/**
 * Reads the records that belong to the drawing layer. They contain the types of objects, their texts, and the cells
 * linked to controls.
 */
import { compact, readIfComplete } from "../../../../shared/index.ts";
import type { CellFont, FormControl, RichTextRun } from "../../../book/index.ts";
import { formulaText } from "./formulas.ts";
import type { Globals } from "./globals.ts";
import { type BiffRecord, Fields, joinedBytes } from "./records.ts";
import { runsOf } from "./shared-texts.ts";

export interface SheetObject {
  readonly kind: number;
  readonly id: number;
  /** Whether the object is the button of a filter or a drop-down list. These get new buttons. */
  readonly isOfProgram: boolean;
  readonly isPrinted: boolean;
  readonly control?: Partial<FormControl>;
}

export const CHART = 5;
export const NOTE = 25;

/** The types of controls, by the kind of their object. */
const CONTROLS = new Map([
  [7, "button"],
  [11, "checkBox"],
  [12, "radio"],
  [13, "editBox"],
  [14, "label"],
  [16, "spinner"],
  [17, "scrollBar"],
  [18, "listBox"],
  [19, "groupBox"],
  [20, "dropDown"],
]);
const STATES = ["unchecked", "checked", "mixed"];
const SELECTIONS = ["single", "multi", "extend"];

/** The types of the records within an object's record. */
const MACRO = 0x04;
const SCROLLING = 0x0c;
const SCROLL_LINK = 0x0e;
const CHECKING = 0x12;
const LIST = 0x13;
const CHECK_LINK = 0x14;

function readLink(fields: Fields, globals: Globals): string | undefined {
  const length = fields.left > 0 ? fields.u16() & 0x7fff : 0;
  return length > 0 ? formulaText(fields.skip(4).take(length), globals) : undefined;
}

function readList(fields: Fields, controlType: string, globals: Globals): Partial<FormControl> {
  const inputRange = readLink(new Fields(fields.take(fields.u16())), globals);
  const [, selected, flags] = [fields.u16(), fields.u16(), fields.u16()];
  const dropLines = controlType === "dropDown" ? fields.skip(4).u16() : undefined;
  const selType = controlType === "listBox" ? SELECTIONS[(flags >>> 4) & 3] : undefined;
  return compact({ inputRange, dropLines, selType, val: selected, noThreeD: (flags & 8) !== 0 || undefined });
}

function readControl(fields: Fields, controlType: string, globals: Globals): Partial<FormControl> {
  let control: Partial<FormControl> = {};
  while (fields.left >= 4) {
    const [type, size] = [fields.u16(), fields.u16()];
    if (type === 0) break;
    // The size of this last record is invalid and ignored.
    const part = new Fields(fields.take(type === LIST ? fields.left : Math.min(size, fields.left)));
    const more = readIfComplete((): Partial<FormControl> => {
      if (type === LIST) return readList(part, controlType, globals);
      if (type === MACRO) return compact({ macro: readLink(part, globals) });
      if (type === SCROLL_LINK || type === CHECK_LINK) return compact({ linkedCell: readLink(part, globals) });
      if (type === CHECKING) {
        const checked = STATES[part.u16()];
        return compact({ checked, noThreeD: (part.skip(4).u16() & 1) !== 0 || undefined });
      }
      if (type !== SCROLLING || (controlType !== "spinner" && controlType !== "scrollBar")) return {};
      const [val, min, max, inc, page] = [part.skip(4).i16(), part.i16(), part.i16(), part.i16(), part.i16()];
      return { val, min, max, inc, page };
    });
    control = { ...control, ...more };
  }
  return control;
}

export function readObject({ data }: BiffRecord, globals: Globals): SheetObject {
  const fields = new Fields(data).skip(4);
  const [kind, id, flags] = [fields.u16(), fields.u16(), fields.u16()];
  const type = CONTROLS.get(kind);
  const control = type && { type, ...readControl(fields.skip(12), type, globals) };
  const [isOfProgram, isPrinted] = [(flags & 0x0100) !== 0, (flags & 0x10) !== 0];
  return { kind, id, isOfProgram, isPrinted, ...(control && { control }) };
}

export interface ObjectText {
  readonly text: string;
  readonly runs: readonly RichTextRun[];
  readonly font?: CellFont;
  readonly horizontal: "l" | "ctr" | "r" | "just";
  readonly vertical: "t" | "ctr" | "b";
}

const HORIZONTAL = [undefined, "l", "ctr", "r", "just"] as const;
const VERTICAL = [undefined, "t", "ctr", "b"] as const;
const RUN_SIZE = 8;

export function readObjectText({ data, more }: BiffRecord, globals: Globals): ObjectText {
  const fields = new Fields(data);
  const flags = fields.u16();
  const [length, runSize] = [fields.skip(8).u16(), fields.u16()];
  let text = "";
  let next = 0;
  // The text continues in further records. Each of them begins with a new flag.
  for (; text.length < length && next < more.length; next++) {
    const piece = new Fields(more[next] ?? new Uint8Array());
    const isWide = ((piece.bytes[0] ?? 0) & 1) !== 0;
    const count = Math.floor((piece.left - 1) / (isWide ? 2 : 1));
    text += piece.letters(Math.min(count, length - text.length));
  }
  const formats = new Fields(joinedBytes(more.slice(next)));
  const starts: [number, number][] = [];
  while (formats.left >= RUN_SIZE && formats.offset < runSize) {
    const [at, font] = [formats.u16(), formats.u16()];
    formats.skip(4);
    if (at < length) starts.push([at, font]);
  }
  const font = starts[0] && globals.fontAt(starts[0][1]);
  return {
    text,
    runs: runsOf(text, starts, globals.fontAt),
    ...(font && { font }),
    horizontal: HORIZONTAL[(flags >>> 1) & 7] ?? "l",
    vertical: VERTICAL[(flags >>> 4) & 7] ?? "t",
  };
}
