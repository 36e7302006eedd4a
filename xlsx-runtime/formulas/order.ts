/** Sorts formulas so that each comes after those that it refers to, and finds those that depend on changed cells. */
import { getOrCreate } from "../../shared/index.ts";
import { type CellArea, cellCountOf } from "../../shared/workbook/index.ts";

export interface SheetArea {
  readonly sheetId: string;
  readonly area: CellArea;
}

interface Surroundings<Cell> {
  /** The formulas in an area. The same record is returned each time. */
  formulasIn(area: SheetArea): readonly Cell[];
  /** The areas to which a formula refers. Empty for one that isn't recalculated. */
  areasOf(cell: Cell): readonly SheetArea[] | undefined;
  hasChanged(area: SheetArea): boolean;
  /** Whether a formula is always recalculated. */
  isNew(cell: Cell): boolean;
  /**
   * Areas that are only known while the formula is computed, as with OFFSET. They are requested one after the other,
   * after the formulas in the earlier ones have been computed. Undefined after the last one.
   */
  areasFoundBy?(cell: Cell, index: number): readonly SheetArea[] | undefined;
}

interface Node<Cell> {
  readonly cell: Cell | undefined;
  readonly area: SheetArea | undefined;
  /** The formulas that this one depends on. Undefined until it has been visited. */
  parts: Node<Cell>[] | undefined;
  next: number;
  /** The number of requested areas that are only known while the formula is computed. */
  searches: number;
  readsItself: boolean;
  isTouched: boolean;
  /** The position of the formula in the order of visits. */
  index: number;
  /** The lowest position of an unfinished formula that this one depends on. */
  first: number;
  isDone: boolean;
}

interface OrderedFormulas<Cell> {
  /** The formulas that are computed together. There is only more than one if they depend on each other. */
  readonly cells: readonly Cell[];
  readonly isTouched: boolean;
  /** Whether the formulas depend on their own results. */
  readonly isCircle: boolean;
}

/** Yields the formulas in some areas, and all those that they depend on. Each area is only processed once. */
export function* formulasInOrder<Cell extends object>(
  shown: readonly SheetArea[],
  surroundings: Surroundings<Cell>,
): Generator<OrderedFormulas<Cell>> {
  const { formulasIn, areasOf, hasChanged, isNew, areasFoundBy } = surroundings;
  const nodes = new Map<Cell | string, Node<Cell>>();
  // All fields are set at once, since a long list has a hundred thousand of these records.
  const unseen = (cell: Cell | undefined, area: SheetArea | undefined, isTouched: boolean): Node<Cell> => ({
    cell,
    area,
    parts: undefined,
    next: 0,
    searches: 0,
    readsItself: false,
    isTouched,
    index: 0,
    first: 0,
    isDone: false,
  });
  const nodeOfCell = (cell: Cell) => getOrCreate(nodes, cell, () => unseen(cell, undefined, isNew(cell)));
  const nodeOfArea = (area: SheetArea) => {
    const { startRow, startColumn, endRow, endColumn } = area.area;
    return getOrCreate(nodes, `${area.sheetId} ${startRow} ${startColumn} ${endRow} ${endColumn}`, () =>
      unseen(undefined, area, hasChanged(area)),
    );
  };
  /**
   * Single cells are processed directly. They are the most frequent references in a long list, and only a few of them
   * have formulas.
   */
  const nodesIn = (areas: readonly SheetArea[], user: Node<Cell>): Node<Cell>[] =>
    areas.flatMap((area) => {
      if (area.area.startRow !== area.area.endRow || area.area.startColumn !== area.area.endColumn)
        return nodeOfArea(area);
      user.isTouched ||= hasChanged(area);
      return formulasIn(area).map(nodeOfCell);
    });
  const partsOf = (node: Node<Cell>): Node<Cell>[] => {
    if (node.area) return formulasIn(node.area).map(nodeOfCell);
    return node.cell ? nodesIn(areasOf(node.cell) ?? [], node) : [];
  };

  let count = 0;
  const path: Node<Cell>[] = [];
  /** Visited formulas that may still be a part of a circular reference. */
  const open: Node<Cell>[] = [];
  function enter(node: Node<Cell>): void {
    node.index = node.first = ++count;
    path.push(node);
    open.push(node);
  }
  for (const root of [...shown].sort((a, b) => cellCountOf(a.area) - cellCountOf(b.area)).map(nodeOfArea)) {
    if (!root.parts) enter(root);
    while (path.length > 0) {
      const node = path.at(-1) as Node<Cell>;
      node.parts ??= partsOf(node);
      const part = node.parts[node.next];
      if (part) {
        node.next++;
        node.readsItself ||= part === node;
        if (!part.parts) enter(part);
        else if (part.isDone) node.isTouched ||= part.isTouched;
        else node.first = Math.min(node.first, part.index);
        continue;
      }
      const found = node.cell && areasFoundBy?.(node.cell, node.searches++);
      if (found) {
        node.parts.push(...nodesIn(found, node));
        continue;
      }
      path.pop();
      const user = path.at(-1);
      if (node.first === node.index) {
        // Most formulas are no part of a circle.
        if (open.at(-1) === node) {
          open.pop();
          node.isDone = true;
          if (node.cell) yield { cells: [node.cell], isTouched: node.isTouched, isCircle: node.readsItself };
        } else {
          const circle = open.splice(open.lastIndexOf(node));
          const isTouched = circle.some((one) => one.isTouched);
          for (const one of circle) Object.assign(one, { isTouched, isDone: true });
          const cells = circle.flatMap(({ cell }) => cell ?? []);
          if (cells.length > 0) yield { cells, isTouched, isCircle: true };
        }
      } else if (user) user.first = Math.min(user.first, node.first);
      if (user) user.isTouched ||= node.isTouched;
    }
  }
}
