import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import {
  type DefinedName,
  PAGE_MARGINS,
  type PrintPlacement,
  printTitleSpansSchema,
  type SheetPageSetup,
} from "../../../../shared/workbook/index.ts";
import { finite } from "../attributes.ts";

const within = (min: number, max: number, number: number | undefined) =>
  number !== undefined && number >= min && number <= max ? number : undefined;

/**
 * The references of a print area or of print titles, without the name of the sheet. Deleted ones (`#REF!`) are left
 * out.
 */
const referencesIn = (formula: string | undefined) =>
  formula
    ?.replace(/^=/, "")
    .replace(/('[^']*')+!|[^,!']+!/g, "")
    .split(",")
    .filter((place) => place !== "")
    .join();

/** Reads a sheet's page setup. Undefined properties aren't set in the file. */
export function readPageSetup(sheet: XmlElement, names: readonly DefinedName[]): SheetPageSetup | undefined {
  const [page, margins, options] = ["pageSetup", "pageMargins", "printOptions"].map((name) => sheet.child(name));
  const named = (wanted: string) => referencesIn(names.find(({ name }) => name === `_xlnm.${wanted}`)?.formula);
  const [orientation, area] = [page?.attr("orientation"), named("Print_Area")?.replaceAll("$", "")];
  const sides = (["left", "top"] as const).map((side) => finite(margins?.attr(side)));
  const preset = (["wide", "narrow", "normal"] as const).find((one) => {
    const { left, top } = PAGE_MARGINS[one];
    return sides[0] === left && sides[1] === top;
  });
  const setup = compact({
    orientation: orientation === "landscape" || orientation === "portrait" ? orientation : undefined,
    paperSize: within(1, 118, page?.int("paperSize")),
    scale: within(10, 400, page?.int("scale")),
    fitToWidth: within(0, 1000, page?.int("fitToWidth")),
    fitToHeight: within(0, 1000, page?.int("fitToHeight")),
    fitToPage: sheet.at("sheetPr", "pageSetUpPr")?.flag("fitToPage"),
    margins: preset,
    printGridlines: options?.flag("gridLines"),
    printHeadings: options?.flag("headings"),
    printArea: area && /^[A-Z\d:,]{2,255}$/.test(area) ? area : undefined,
    printTitles: printTitleSpansSchema.safeParse(named("Print_Titles")).data,
  });
  return Object.keys(setup).length > 0 ? setup : undefined;
}

export function readPrintPlacement(sheet: XmlElement): PrintPlacement | undefined {
  const [margins, options] = [sheet.child("pageMargins"), sheet.child("printOptions")];
  const side = (name: string) => within(0, 3, finite(margins?.attr(name)));
  const [top, bottom, left, right] = ["top", "bottom", "left", "right"].map(side);
  const isWhole = top !== undefined && bottom !== undefined && left !== undefined && right !== undefined;
  const placement = compact({
    centerHorizontally: options?.flag("horizontalCentered"),
    centerVertically: options?.flag("verticalCentered"),
    margins: isWhole ? { top, bottom, left, right } : undefined,
  });
  return Object.keys(placement).length > 0 ? placement : undefined;
}
