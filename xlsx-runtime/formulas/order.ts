/** Sorts formulas so that each comes after those that it refers to, and finds those that depend on changed cells. */
import { getOrCreate } from "../../shared/index.ts";
import { type CellArea, cellCountOf } from "../../shared/workbook/index.ts";

export interface SheetArea {
  readonly sheetId: string;
  readonly area: CellArea;
}

interface Surroundings<Cell> {
  /** The formulas in an area, each the same record whenever it is asked for. */
  formulasIn(area: SheetArea): readonly Cell[];
  /** The areas to which a formula refers. Empty for one that isn't recalculated. */
  areasOf(cell: Cell): readonly SheetArea[] | undefined;
  hasChanged(area: SheetArea): boolean;
  /** Whether a formula is always recalculated. */
  isNew(cell: Cell): boolean;
  /**
   * The areas that a formula finds only while it is computed, as with OFFSET. They are asked for one after the other,
   * each once the formulas in those before it have come. Undefined after the last.
   */
  areasFoundBy?(cell: Cell, index: number): readonly SheetArea[] | undefined;
}

interface Node<Cell> {
  readonly cell?: Cell;
  readonly area?: SheetArea;
  /** The formulas on which this one depends, once it has been visited. */
  parts?: Node<Cell>[];
  next: number;
  /** How often the formula was asked for areas that it finds itself. */
  searches: number;
  readsItself: boolean;
  isTouched: boolean;
  /** The formula's number in the order of visits. */
  index: number;
  /** The lowest number of a formula to which this one leads back. */
  first: number;
  isDone: boolean;
}

interface OrderedFormulas<Cell> {
  /** The formulas of one step: more than one only where they refer to each other. */
  readonly cells: readonly Cell[];
  readonly isTouched: boolean;
  /** True for a circular reference: the formulas read their own results, or each other's. */
  readonly isCircle: boolean;
}

/**
 * Yields the formulas that the given areas show or need. An area is looked at once, however many formulas refer to it.
 */
export function* formulasInOrder<Cell extends object>(
  shown: readonly SheetArea[],
  surroundings: Surroundings<Cell>,
): Generator<OrderedFormulas<Cell>> {
  const { formulasIn, areasOf, hasChanged, isNew, areasFoundBy } = surroundings;
  const nodes = new Map<Cell | string, Node<Cell>>();
  const unseen = { next: 0, searches: 0, readsItself: false, index: 0, first: 0, isDone: false };
  const nodeOfCell = (cell: Cell) => getOrCreate(nodes, cell, () => ({ ...unseen, cell, isTouched: isNew(cell) }));
  const nodeOfArea = (area: SheetArea) => {
    const { startRow, startColumn, endRow, endColumn } = area.area;
    return getOrCreate(nodes, `${area.sheetId} ${startRow} ${startColumn} ${endRow} ${endColumn}`, () => ({
      ...unseen,
      area,
      isTouched: hasChanged(area),
    }));
  };
  /** Most formulas of a long list refer to single cells, of which few hold formulas. */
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
  /** Visited formulas that may still turn out to be in a circle with later ones. */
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
        const circle = open.splice(open.lastIndexOf(node));
        const isTouched = circle.some((one) => one.isTouched);
        for (const one of circle) Object.assign(one, { isTouched, isDone: true });
        const cells = circle.flatMap(({ cell }) => cell ?? []);
        if (cells.length > 0) yield { cells, isTouched, isCircle: circle.length > 1 || node.readsItself };
      } else if (user) user.first = Math.min(user.first, node.first);
      if (user) user.isTouched ||= node.isTouched;
    }
  }
}
