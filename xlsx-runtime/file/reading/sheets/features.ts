/** Reads the features of a sheet, such as links, notes and protection. */
import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import {
  type CellArea,
  type ConditionalRule,
  type DataValidation,
  type HeaderPicture,
  MAX_SHEET_WIDE_ITEMS,
  PROTECTED_ACTIONS,
  parseArea,
  RAW_HF_MAX_UTF16,
  type WorkbookFilePageSetup,
  type WorkbookRangeResult,
} from "../../../../shared/workbook/index.ts";
import type { WorkbookParts } from "../../package/index.ts";
import { atLeast, itemsOf, unlessNone } from "../attributes.ts";
import { readHeaderPictures } from "../drawings/header-pictures.ts";
import type { Palette } from "../formats/colors.ts";
import { plainText } from "./rich-text.ts";
import { readConditionalRules, readValidations } from "./rules.ts";

export interface SheetFeatures {
  readonly merges: readonly CellArea[];
  /** Links to a place in the workbook have the form "#Sheet1!A1". */
  readonly links: readonly { readonly area: CellArea; readonly target: string }[];
  readonly conditionalRules: readonly ConditionalRule[];
  readonly dataValidations: readonly DataValidation[];
  readonly sheetWide: Pick<
    WorkbookRangeResult,
    "autoFilter" | "sheetProtection" | "rowBreaks" | "colBreaks" | "protectedRanges" | "pageSetup"
  >;
}

export function hasPassword(protection: XmlElement): boolean {
  return protection
    .attrs()
    .some(([name, value]) => /^(workbook)?(password|hashValue)$/i.test(name) && /[^0]/.test(value));
}

export function readFeatures(
  parts: WorkbookParts,
  path: string,
  sheet: XmlElement,
  palette: Palette,
  addStyle: (dxf: XmlElement) => number,
  checkboxes: readonly DataValidation[],
): SheetFeatures {
  const protection = sheet.child("sheetProtection");
  const breaks = (list: string) =>
    itemsOf(sheet, list)
      .flatMap((one) => (one.flag("man") ? (atLeast(0, one.int("id")) ?? []) : []))
      .slice(0, MAX_SHEET_WIDE_ITEMS);
  const protectedRanges = itemsOf(sheet, "protectedRanges").flatMap((range) => {
    const [name, sqref] = [range.attr("name"), range.attr("sqref")];
    return name && sqref ? [{ name, sqref, hasPassword: hasPassword(range) }] : [];
  });
  return {
    merges: itemsOf(sheet, "mergeCells").flatMap((merge) => parseArea(merge.attr("ref")) ?? []),
    links: itemsOf(sheet, "hyperlinks").flatMap((link) => {
      const [area, place] = [parseArea(link.attr("ref")), link.attr("location")];
      const target = (parts.linkOf(path, link)?.target ?? "") + (place ? `#${place}` : "");
      return area && target ? [{ area, target }] : [];
    }),
    conditionalRules: readConditionalRules(sheet, palette, addStyle),
    dataValidations: [...readValidations(sheet), ...checkboxes],
    sheetWide: {
      autoFilter: parseArea(sheet.child("autoFilter")?.attr("ref")) ?? null,
      sheetProtection: protection ? protectionOf(protection) : null,
      rowBreaks: breaks("rowBreaks"),
      colBreaks: breaks("colBreaks"),
      protectedRanges: protectedRanges.slice(0, MAX_SHEET_WIDE_ITEMS),
      pageSetup: headerFooterOf(sheet.child("headerFooter"), () => readHeaderPictures(parts, path, sheet)),
    },
  };
}

function protectionOf(protection: XmlElement) {
  // Each attribute prohibits an action. All are true by default, except for the one about objects.
  const allows = PROTECTED_ACTIONS.filter((action) => (protection.flag(action) ?? action !== "objects") === false);
  return {
    // Chart sheets call it "content".
    protected: protection.flag("sheet") ?? protection.flag("content") ?? false,
    hasPassword: hasPassword(protection),
    ...(allows.length > 0 && { allows }),
  };
}

function headerFooterOf(
  element: XmlElement | undefined,
  readPictures: () => HeaderPicture[],
): WorkbookFilePageSetup | null {
  if (!element) return null;
  if (element.flag("differentOddEven") || element.flag("differentFirst"))
    return { unsupported: "layoutFlagsUnsupported" };
  const [oddHeader, oddFooter] = ["oddHeader", "oddFooter"].map(
    (name) => plainText(element.child(name)?.text ?? "") || undefined,
  );
  const tooLong = Math.max(oddHeader?.length ?? 0, oddFooter?.length ?? 0) > RAW_HF_MAX_UTF16;
  return tooLong
    ? { unsupported: "rawTooLong" }
    : compact({ oddHeader, oddFooter, pictures: unlessNone(readPictures()) });
}
