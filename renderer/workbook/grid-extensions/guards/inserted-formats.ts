import { Worksheet } from "@univerjs/core";

/**
 * New rows and columns take the formats of those before them. The grid asks for them here alone, and would take what the
 * cells show: the colours of conditional formats would stay in the new cells for good.
 */
export function patchInsertedFormats(): void {
  Worksheet.prototype.getCellWithFilteredInterceptors = function (row, column) {
    return this.getCellRaw(row, column);
  };
}
