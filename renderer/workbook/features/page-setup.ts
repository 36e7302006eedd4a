import { compact } from "../../../shared/index.ts";
import { areaAddress, parseArea } from "../../../shared/workbook/index.ts";
import { mapAreaToCurrent } from "../formulas/moving/coordinates.ts";
import type { PageSetup } from "../journal/index.ts";
import type { LazyWorkbook } from "../loader/index.ts";

/** How a sheet is printed: as its file says, and with what was changed since. */
export function effectivePageSetup({ file, editJournal }: LazyWorkbook, sheetId: string): PageSetup {
  const { printArea, ...stored } = file.sheets.find(({ id }) => id === sheetId)?.pageSetup ?? {};
  const ops = editJournal.structuralOps.get(sheetId) ?? [];
  const areas = printArea?.split(",").flatMap((text) => {
    const area = parseArea(text);
    const now = area && mapAreaToCurrent(ops, area);
    return now ? [areaAddress(now)] : [];
  });
  return {
    ...stored,
    ...(areas && { printArea: areas.join() || null }),
    ...compact(editJournal.pageSetup.get(sheetId) ?? {}),
  };
}
