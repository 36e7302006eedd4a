/** The cells that charts and sparklines are drawn from. */
import { IDefinedNamesService } from "@univerjs/engine-formula";
import type { CellArea, CellScalar } from "../../../../shared/workbook/index.ts";
import { areaAddress, parseArea } from "../../../../shared/workbook/index.ts";
import { BROKEN_REFERENCE, readFormulaReferences, sheetNameMatches } from "../../../../xlsx-runtime/formulas/index.ts";
import { ownNamesOfSheets } from "../../journal/index.ts";
import { readRangeValues } from "../../reading/index.ts";
import type { LazyWorkbook, ViewContext } from "../../view/index.ts";
import { countFilled, growingArea } from "./growing-area.ts";

export interface SourceCells {
  readonly sheetId: string;
  readonly area: CellArea;
  /** Whether the area grows and shrinks with its list. */
  readonly isGrowing?: true;
}

/** The cells of a reference, or of a defined name. Undefined if it isn't a single area on one sheet. */
export function locateSource(view: ViewContext, reference: string | null | undefined): SourceCells | undefined {
  return locateArea(view, reference) ?? locateName(view, reference?.replace(/^.*!/s, "") ?? "");
}

/** Matches the commas between references, but not those in the quoted name of a sheet. */
export const COMMA = /[,，](?=(?:[^']*'[^']*')*[^']*$)/;

/** The cells of a reference that may have several areas. Deleted ones are left out. */
export function locateSources(view: ViewContext, reference: string | null | undefined): readonly SourceCells[] {
  const inBrackets = /^\((.*)\)$/s.exec(reference ?? "")?.[1];
  const parts = inBrackets?.split(COMMA).filter((part) => !part.endsWith(BROKEN_REFERENCE)) ?? [reference];
  const found = parts.map((part) => locateSource(view, part));
  return found.includes(undefined) ? [] : found.flatMap((source) => source ?? []);
}

function locateName(view: ViewContext, name: string): SourceCells | undefined {
  const runtime = view.gridRef.current;
  const unitId = runtime?.api.getActiveWorkbook()?.getId();
  if (!runtime || unitId === undefined || name === "") return undefined;
  const known = runtime.univer.__getInjector().get(IDefinedNamesService).getValueByName(unitId, name);
  const lazy = view.lazyWorkbookRef.current;
  const ofSheet = lazy && ownNamesOfSheets(lazy).find((one) => one.name.toLowerCase() === name.toLowerCase());
  const formula = known?.formulaOrRefString ?? ofSheet?.formula ?? "";
  const locate = (text: string) => locateArea(view, text);
  if (parseArea(formula.replace(/^.*!/s, "")) !== undefined) return locate(formula);
  const workbook = runtime.api.getActiveWorkbook();
  const growing = growingArea(formula, {
    locate,
    count({ sheetId, area }, onlyNumbers) {
      const isInGrid = view.lazyWorkbookRef.current?.formulaMode ?? true;
      const sheet = isInGrid && workbook?.getSheetBySheetId(sheetId);
      return sheet ? countFilled(sheet, area, onlyNumbers) : undefined;
    },
  });
  return growing && { ...growing, isGrowing: true };
}

function locateArea({ gridRef }: ViewContext, reference: string | null | undefined): SourceCells | undefined {
  const [source, ...others] = readFormulaReferences(reference ?? "");
  if (source?.qualifier === undefined || others.length > 0) return undefined;
  const { qualifier, area } = source;
  const sheets = gridRef.current?.api.getActiveWorkbook()?.getSheets() ?? [];
  const sheet = sheets.find((one) => sheetNameMatches(qualifier, one.getSheetName()));
  return sheet && { sheetId: sheet.getSheetId(), area };
}

/** The largest number of points in a series, as in other programs. */
const MAX_POINTS = 32_000;

/** Reads a source's values row by row, also of cells that aren't loaded into the grid. */
export async function readSource(
  { gridRef }: ViewContext,
  lazy: LazyWorkbook,
  { sheetId, area }: SourceCells,
): Promise<(CellScalar | undefined)[][]> {
  return gridRef.current ? readRangeValues(lazy, gridRef.current, sheetId, areaAddress(area), MAX_POINTS) : [];
}
