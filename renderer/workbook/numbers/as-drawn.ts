import { SpreadsheetSkeleton } from "@univerjs/engine-render";

let isDrawing = false;

export const isReadToDraw = (): boolean => isDrawing;

/**
 * Numbers that `read` takes from cells are cut, or filled up, to the width of their columns. Whoever groups, filters, copies or
 * names things by what cells show must have them whole: 10020101 and 10020102 are both 1E+07 where there is little room.
 */
export function asDrawn<Result>(read: () => Result): Result {
  const before = isDrawing;
  isDrawing = true;
  try {
    return read();
  } finally {
    isDrawing = before;
  }
}

let isTaught = false;

/** The grid reads all that it draws of a cell in one place. */
export function teachDrawing(): void {
  if (isTaught) return;
  isTaught = true;
  const name = "_setStylesCacheForOneCell";
  const readCell = Reflect.get(SpreadsheetSkeleton.prototype, name) as (...args: unknown[]) => void;
  Reflect.set(SpreadsheetSkeleton.prototype, name, function (this: SpreadsheetSkeleton, ...args: unknown[]): void {
    asDrawn(() => readCell.apply(this, args));
  });
}
