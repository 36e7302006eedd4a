/** Reads pictures, shapes, controls and notes from the drawing layer and the records that belong to it. */
import { compact, readIfComplete } from "../../../../shared/index.ts";
import type { Worksheet } from "../../../book/index.ts";
import type { Globals } from "./globals.ts";
import { type Corners, sheetGrid } from "./grid.ts";
import { CHART, NOTE, type ObjectText, readObject, readObjectText, type SheetObject } from "./object-records.ts";
import { switchOf } from "./office-art.ts";
import type { StoredPicture } from "./pictures.ts";
import { type PlacedShape, shapesOf } from "./placed-shapes.ts";
import { BIFF, type BiffRecord, Fields, joinedBytes } from "./records.ts";
import { isDrawnByHand, PICTURE_FRAME } from "./shape-kinds.ts";
import { pictureOf, shapeOf, wordArtOf } from "./shape-looks.ts";

const PICTURE = 0x0104;
const SHAPE_SWITCHES = 0x03bf;

export interface PlacedChart {
  /** The offset at which the chart's records begin. */
  readonly start: number;
  /** The positions of rows and columns. Undefined on a chart sheet. */
  readonly corners?: Corners;
}

const CHART_PART = 0x20;

interface NoteRecord {
  readonly row: number;
  readonly column: number;
  readonly visible: boolean;
  readonly object: number;
  readonly author: string;
}

function readNote(record: Fields): NoteRecord {
  const [row, column, flags, object] = [record.u16(), record.u16(), record.u16(), record.u16()];
  return { row, column, object, visible: (flags & 2) !== 0, author: record.text().trim() };
}

/** Collects the records of a sheet. They can only be interpreted when all have been read. */
export class DrawingRecords {
  readonly #layer: Uint8Array[] = [];
  readonly #objects: SheetObject[] = [];
  readonly #texts: ObjectText[] = [];
  readonly #notes: NoteRecord[] = [];
  readonly #charts: number[] = [];

  constructor(private readonly globals: Globals) {}

  /** Whether the record is of this kind. */
  take(record: BiffRecord): boolean {
    switch (record.type) {
      case BIFF.drawing:
        this.#layer.push(record.data, ...record.more);
        return true;
      case BIFF.object:
        this.#objects.push(readObject(record, this.globals));
        // A large drawing layer continues after the records of its objects.
        this.#layer.push(...record.more);
        return true;
      case BIFF.text:
        this.#texts.push(readObjectText(record, this.globals));
        return true;
      case BIFF.begin:
        // The records of a chart directly follow its object.
        if (record.data[2] === CHART_PART) this.#charts.push(record.at);
        return true;
      case BIFF.note:
        this.#notes.push(readNote(new Fields(record.data)));
        return true;
      default:
        return false;
    }
  }

  /** Combines shapes, their objects and their texts, which have the same order. Returns the offsets of the charts. */
  addTo(sheet: Worksheet, pictures: readonly (StoredPicture | undefined)[]): PlacedChart[] {
    const grid = sheetGrid(sheet);
    const notes = new Map<number, ObjectText>();
    const placedCharts: PlacedChart[] = [];
    const [objects, texts, charts] = [this.#objects.values(), this.#texts.values(), this.#charts.values()];
    readIfComplete(() => {
      for (const placed of shapesOf(joinedBytes(this.#layer), grid)) {
        const object = placed.hasObject ? objects.next().value : undefined;
        const text = placed.hasText ? texts.next().value : undefined;
        if (object?.kind === NOTE) {
          if (text) notes.set(object.id, text);
        } else if (object?.kind === CHART) {
          const start = charts.next().value;
          if (start !== undefined && placed.corners) placedCharts.push({ start, corners: placed.corners });
        } else if (object) readIfComplete(() => this.#addObject(sheet, placed, object, text, pictures));
      }
    });
    for (const { row, column, object, author, visible } of this.#notes) {
      const note = notes.get(object);
      if (!note) continue;
      const { text, runs: richText } = note;
      sheet.getCell(row + 1, column + 1).comment = { author, text, richText, visible };
    }
    return placedCharts;
  }

  #addObject(
    sheet: Worksheet,
    placed: PlacedShape,
    { control, isOfProgram }: SheetObject,
    text: ObjectText | undefined,
    pictures: readonly (StoredPicture | undefined)[],
  ): void {
    const { corners, properties, isDeleted } = placed;
    const isHidden = switchOf(properties, SHAPE_SWITCHES, 0x02, false);
    if (!corners || isDeleted || isHidden || isOfProgram) return;
    if (control) {
      sheet.formControls.push(compact({ type: "button", ...control, ...corners, text: text?.text || undefined }));
      return;
    }
    const picture = pictures[properties.get(PICTURE) ?? 0];
    const letters = wordArtOf(placed, corners, this.globals.colors);
    if (letters) sheet.wordArt.push(letters);
    else if (picture) sheet.addImage(pictureOf(placed, corners, picture));
    else if (placed.kind !== PICTURE_FRAME) {
      const shape = shapeOf(placed, corners, text, this.globals.colors);
      // A freeform shape without its outline would be a rectangle over the cells.
      if (!isDrawnByHand(placed.kind) || shape.path || shape.text) sheet.shapes.push(shape);
    }
  }
}
