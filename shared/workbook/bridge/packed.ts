/**
 * Encodes long lists of cells and edits for the transfer between the page and the sidecar. Stored by columns, they take
 * a tenth of the space, and the processes in between don't have to parse the bytes.
 */

/** The position of numbers in the bytes behind the head. */
interface Numbers {
  readonly type: "float" | "int" | "byte";
  readonly at: number;
  readonly length: number;
}

/** The values of one key in many records. */
type Column =
  | { readonly numbers: Numbers }
  /** Repeated values: each is followed by the number of its repetitions. */
  | { readonly runs: unknown[] }
  /** Cell values: a mark for the type of each, and separate lists of the numbers and texts. */
  | { readonly marks: Numbers; readonly numbers: Numbers; readonly texts: readonly string[] }
  /** Objects such as formats, which thousands of records share. They also share them after unpacking. */
  | { readonly distinct: readonly unknown[]; readonly places: Numbers }
  | { readonly values: readonly unknown[] };

/** Records with the same keys, in the same order. */
interface Shape<Of> {
  readonly keys: readonly string[];
  readonly columns: readonly Of[];
}

interface Table {
  readonly shapes: readonly Shape<Column>[];
  /** Pairs of a shape's index and the number of consecutive records that have it. */
  readonly order: readonly number[];
}

type Item = Readonly<Record<string, unknown>>;

export type Packed<Value> = Uint8Array<ArrayBuffer> & { readonly packs?: Value };

const MIN_ITEMS = 32;
const MARK = { null: 0, false: 1, true: 2, number: 3, text: 4 } as const;
const ARRAYS = { float: Float64Array, int: Int32Array, byte: Uint8Array } as const;
/** Numbers are aligned to the size of the longest type. */
const ALIGNMENT = 8;

const aligned = (length: number) => Math.ceil(length / ALIGNMENT) * ALIGNMENT;

/**
 * Packs plain data, as `JSON.stringify` takes it. Only lists that are direct properties of the value are stored by
 * columns.
 */
export function pack<Value extends object>(value: Value): Packed<Value> {
  const tables: Record<string, Table> = {};
  const rest: Record<string, unknown> = {};
  const sections: ArrayBufferView[] = [];
  let size = 0;
  const store: Store = (type, numbers) => {
    const section = ARRAYS[type].from(numbers);
    const at = size;
    sections.push(section);
    size = aligned(size + section.byteLength);
    return { type, at, length: section.length };
  };
  for (const [key, item] of Object.entries(value)) {
    const table = Array.isArray(item) && item.length >= MIN_ITEMS && item.every(isItem) && tableOf(item, store);
    if (table) tables[key] = table;
    else rest[key] = item;
  }
  const head = new TextEncoder().encode(JSON.stringify({ rest, tables }));
  const start = aligned(ALIGNMENT + head.length);
  const packed = new Uint8Array(start + size);
  new DataView(packed.buffer).setUint32(0, head.length, true);
  packed.set(head, ALIGNMENT);
  let at = start;
  for (const { buffer, byteOffset, byteLength } of sections) {
    packed.set(new Uint8Array(buffer, byteOffset, byteLength), at);
    at = aligned(at + byteLength);
  }
  return packed;
}

/** Unpacks data without validating it. */
export function unpack<Value extends object>(packed: Packed<Value>): Value {
  const bytes = packed.byteOffset % ALIGNMENT === 0 ? packed : new Uint8Array(packed);
  const length = new DataView(bytes.buffer, bytes.byteOffset).getUint32(0, true);
  const head = new TextDecoder().decode(bytes.subarray(ALIGNMENT, ALIGNMENT + length));
  const { rest, tables }: { rest: Item; tables: Readonly<Record<string, Table>> } = JSON.parse(head);
  const start = bytes.byteOffset + aligned(ALIGNMENT + length);
  const load: Load = ({ type, at, length }) => new ARRAYS[type](bytes.buffer, start + at, length);
  return {
    ...rest,
    ...Object.fromEntries(Object.entries(tables).map(([key, table]) => [key, itemsOf(table, load)])),
  } as Value;
}

type Store = (type: Numbers["type"], numbers: readonly number[]) => Numbers;
type Load = (numbers: Numbers) => ArrayLike<number>;

const isItem = (value: unknown): value is Item => typeof value === "object" && value !== null && !Array.isArray(value);

function tableOf(items: readonly Item[], store: Store): Table {
  const shapes: Shape<unknown[]>[] = [];
  const order: number[] = [];
  for (let start = 0; start < items.length; ) {
    const known = shapes.findIndex(({ keys }) => hasKeys(items[start], keys));
    const at = known < 0 ? shapes.push(emptyShape(items[start])) - 1 : known;
    const { keys, columns } = shapes[at] ?? emptyShape();
    let end = start + 1;
    while (end < items.length && hasKeys(items[end], keys)) end++;
    // Reading one key from many similar records is much faster than reading all keys of each.
    keys.forEach((key, place) => {
      const column = columns[place];
      for (let row = start; row < end; row++) column?.push(items[row]?.[key]);
    });
    order.push(at, end - start);
    start = end;
  }
  return {
    shapes: shapes.map(({ keys, columns }) => ({ keys, columns: columns.map((values) => columnOf(values, store)) })),
    order,
  };
}

function emptyShape(item: Item = {}): Shape<unknown[]> {
  const keys = Object.keys(item).filter((key) => item[key] !== undefined);
  return { keys, columns: keys.map(() => []) };
}

function hasKeys(item: Item = {}, keys: readonly string[]): boolean {
  let at = 0;
  for (const key in item) if (item[key] !== undefined && keys[at++] !== key) return false;
  return at === keys.length;
}

function columnOf(values: readonly unknown[], store: Store): Column {
  const runs = runsOf(values);
  if (runs) return { runs };
  if (values.every((value) => typeof value === "object" && value !== null)) {
    const places = new Map<unknown, number>();
    for (const value of values) if (!places.has(value)) places.set(value, places.size);
    return {
      distinct: [...places.keys()],
      places: store(
        "int",
        values.map((value) => places.get(value) ?? 0),
      ),
    };
  }
  const marks: number[] = [];
  const numbers: number[] = [];
  const texts: string[] = [];
  let areInts = true;
  for (const value of values) {
    if (typeof value === "number" && Number.isFinite(value)) {
      marks.push(MARK.number);
      numbers.push(value);
      areInts &&= (value | 0) === value;
    } else if (typeof value === "string") {
      marks.push(MARK.text);
      texts.push(value);
    } else if (typeof value === "boolean") marks.push(value ? MARK.true : MARK.false);
    else if (value === null) marks.push(MARK.null);
    else return { values };
  }
  const stored = store(areInts ? "int" : "float", numbers);
  return numbers.length === values.length
    ? { numbers: stored }
    : { marks: store("byte", marks), numbers: stored, texts };
}

/** Undefined if the runs would take more space than the values. For most columns, this is clear after a few values. */
function runsOf(values: readonly unknown[]): unknown[] | undefined {
  const runs: unknown[] = [];
  const most = values.length / 4;
  for (let from = 0, at = 1; at <= values.length; at++) {
    if (at < values.length && values[at] === values[from]) continue;
    runs.push(values[from], at - from);
    if (runs.length > most) return undefined;
    from = at;
  }
  return runs;
}

function valuesOf(column: Column, load: Load): ArrayLike<unknown> {
  if ("values" in column) return column.values;
  if ("distinct" in column) return Array.from(load(column.places), (place) => column.distinct[place]);
  const values: unknown[] = [];
  if ("runs" in column) {
    const { runs } = column;
    for (let at = 0; at < runs.length; at += 2)
      for (let left = Number(runs[at + 1]); left > 0; left--) values.push(runs[at]);
    return values;
  }
  const numbers = load(column.numbers);
  if (!("marks" in column)) return numbers;
  const [marks, { texts }] = [load(column.marks), column];
  let [nextNumber, nextText] = [0, 0];
  for (let at = 0; at < marks.length; at++) {
    const mark = marks[at];
    if (mark === MARK.number) values.push(numbers[nextNumber++]);
    else if (mark === MARK.text) values.push(texts[nextText++]);
    else values.push(mark === MARK.null ? null : mark === MARK.true);
  }
  return values;
}

function itemsOf({ shapes, order }: Table, load: Load): Item[] {
  const items: Item[] = [];
  const read = shapes.map(({ keys, columns }) => ({
    columns: columns.map((column, place) => ({ key: keys[place] ?? "", values: valuesOf(column, load) })),
    // Copying an object that already has its keys is much faster than adding them.
    blank: Object.fromEntries(keys.map((key) => [key, null])) as Record<string, unknown>,
    next: 0,
  }));
  for (let at = 0; at < order.length; at += 2) {
    const shape = read[order[at] ?? 0];
    if (!shape) continue;
    const { columns, blank } = shape;
    const start = items.length;
    const count = order[at + 1] ?? 0;
    for (let left = count; left > 0; left--) items.push({ ...blank });
    for (const { key, values } of columns)
      for (let of = 0; of < count; of++) (items[start + of] as Record<string, unknown>)[key] = values[shape.next + of];
    shape.next += count;
  }
  return items;
}
