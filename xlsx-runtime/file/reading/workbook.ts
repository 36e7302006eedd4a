/** Reads the parts of a workbook that are needed when it opens. */
import { parseTheme } from "../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../ooxml/index.ts";
import { clamp, compact, MIB } from "../../../shared/index.ts";
import type { DefinedName, SheetTable, VisualObject, WorkbookFile } from "../../../shared/workbook/index.ts";
import { BROKEN_REFERENCE, shownFormula } from "../../formulas/index.ts";
import { frameOf, parseRoot, WorkbookError, type WorkbookPackage } from "../package/index.ts";
import { atLeast, finite, itemsOf, unlessNone } from "./attributes.ts";
import { cellImageParts, readCellImages } from "./drawings/media.ts";
import { gridOf, rowAttribute } from "./drawings/placement.ts";
import { readVisuals } from "./drawings/visuals.ts";
import { checkboxFormats, readCheckboxes } from "./formats/checkboxes.ts";
import { themeColorsOf } from "./formats/colors.ts";
import {
  differentialStyle,
  type Formats,
  formatsOf,
  normalFontName,
  numberFormatFinder,
  readCellStyles,
} from "./formats/styles.ts";
import { readLinkedWorkbooks } from "./linked-workbooks.ts";
import type { CellContext } from "./sheets/cells.ts";
import { hasPassword, readFeatures } from "./sheets/features.ts";
import { formulaScopes } from "./sheets/formula-scopes.ts";
import { areAllResultsMissing, masterFinder } from "./sheets/formulas.ts";
import { readSheetMetadata } from "./sheets/metadata.ts";
import { readPageSetup, readPrintPlacement } from "./sheets/page-setup.ts";
import type { ReadableSheet } from "./sheets/range.ts";

/** Rewriting a larger sheet twice a minute costs too much memory. */
const MAX_RECOVERED_SHEET = 128 * MIB;

export interface WorkbookReading {
  readonly contents: Omit<WorkbookFile, "sessionId" | "name" | "sha256" | "readOnly">;
  readonly context: CellContext;
  readonly sheets: ReadonlyMap<string, ReadableSheet>;
  readonly numberFormatOf: (id: number) => string | undefined;
  /** The parts of pictures by the pictures' ids. */
  readonly media: ReadonlyMap<string, string>;
}

export function readWorkbook(opened: WorkbookPackage, shortDateFormat: string): WorkbookReading {
  const { parts, workbook, workbookPath, strings } = opened;
  const themeXml = parts.text(parts.linked(workbookPath, "theme")[0]);
  const formats = formatsOf(
    parts.root(parts.linked(workbookPath, "styles")[0]),
    themeXml ? parseTheme(themeXml) : undefined,
  );
  const date1904 = workbook.child("workbookPr")?.flag("date1904") ?? false;
  const context = { strings, decoded: new Array(strings.starts.length), palette: formats.palette, date1904 };
  const dxfStyles = itemsOf(formats.styleSheet, "dxfs").map((dxf) => differentialStyle(dxf, formats));
  const addStyle = (dxf: XmlElement) => dxfStyles.push(differentialStyle(dxf, formats)) - 1;
  const checkboxes = checkboxFormats(parts, workbookPath, formats.styleSheet);
  const images = cellImageParts(parts);
  const people = parts.root(parts.linked(workbookPath, "person")[0]);
  const sheets = new Map<string, ReadableSheet>();
  const media = new Map(images);
  const visuals: VisualObject[] = [];

  const names = definedNamesOf(workbook);
  const knownSheets: { readonly name: string; readonly tables: readonly SheetTable[] }[] = [];
  const scopeOf = formulaScopes(names, knownSheets);
  const described = opened.sheets.map((sheet, at) => {
    const { id, path, xml } = sheet;
    const frame = parseRoot(frameOf(xml));
    if (!frame) throw new WorkbookError("XLSX_DAMAGED", `${path} is empty.`);
    const checked = readCheckboxes(xml, frame, checkboxes);
    const features = readFeatures(parts, path, frame, formats.palette, addStyle, checked);
    const metadata = readSheetMetadata(parts, sheet, frame, features, formats, people);
    const { tables } = metadata;
    const scope = scopeOf(metadata.name);
    knownSheets.push(metadata);
    sheets.set(id, { xml, features, tables, scope, masterOf: masterFinder(xml, context, { tables, scope }) });
    const grid = gridOf(metadata, (row, name) => rowAttribute(xml, row, name));
    const drawn = readVisuals(parts, sheet, frame, grid, formats.theme);
    for (const visual of drawn) visuals.push(visual);
    for (const picture of drawn) if (picture.mediaPath) media.set(picture.id, picture.mediaPath);
    for (const { id } of features.sheetWide.pageSetup?.pictures ?? []) media.set(id, id);
    return compact({
      ...metadata,
      pageSetup: readPageSetup(
        frame,
        names.filter(({ sheetIndex }) => sheetIndex === at),
      ),
      printPlacement: readPrintPlacement(frame),
      cellImages: unlessNone(readCellImages(sheet, images, context)),
    });
  });

  const protection = workbook.given("workbookProtection");
  const calculation = workbook.child("calcPr");
  // Programs that calculate leave the number of their engine.
  const hasEngine = Boolean(calculation?.int("calcId"));
  // Whoever calculates by hand may save results that are outdated.
  const mayBeOutdated = ["calcCompleted", "calcOnSave"].some((name) => calculation?.flag(name) === false);
  const numberFormatOf = numberFormatFinder(formats, shortDateFormat);
  const contents = compact({
    entryCount: parts.entries.size,
    sheets: described,
    activeTab: clamp(workbook.at("bookViews", "workbookView")?.int("activeTab") ?? 0, 0, described.length - 1),
    styles: readCellStyles(formats, numberFormatOf),
    dxfStyles,
    visuals,
    definedNames: names,
    linkedWorkbooks: readLinkedWorkbooks(opened, context, names),
    hasMacros: parts.linked(workbookPath, "vbaProject").length > 0 || undefined,
    automaticRecoveryDisabled: opened.sheets.some(({ xml }) => xml.bytes.length > MAX_RECOVERED_SHEET) || undefined,
    themeColors: themeColorsOf(formats.theme),
    themeFonts: themeFontsOf(formats),
    normalFontName: normalFontName(formats),
    workbookProtection: protection && {
      lockStructure: protection.flag("lockStructure") ?? false,
      hasPassword: hasPassword(protection),
    },
    date1904,
    calculateOnLoad:
      calculation?.flag("fullCalcOnLoad") ||
      mayBeOutdated ||
      (!hasEngine && areAllResultsMissing(opened.sheets, context)) ||
      undefined,
    iteration: iterationOf(calculation),
    shortDateFormat,
  });
  return { contents, context, sheets, numberFormatOf, media };
}

function iterationOf(settings: XmlElement | undefined): WorkbookFile["iteration"] {
  if (!settings?.flag("iterate")) return undefined;
  return {
    maxRounds: Math.max(1, settings.int("iterateCount") ?? 100),
    minChange: Math.max(0, finite(settings.attr("iterateDelta")) ?? 0.001),
  };
}

function themeFontsOf({ theme }: Formats): WorkbookFile["themeFonts"] {
  if (!theme?.majorFont || !theme.minorFont) return undefined;
  return compact({ major: theme.majorFont, minor: theme.minorFont, minorEa: theme.minorEaFont || undefined });
}

/**
 * Formulas use hidden names like others. Old workbooks drag thousands along that have lost their cells, and some are
 * only their producer's bookkeeping. A save always keeps them.
 */
const isDead = (name: string, formula: string) => /^_xl/i.test(name) || formula.includes(BROKEN_REFERENCE);

function definedNamesOf(workbook: XmlElement): DefinedName[] {
  return itemsOf(workbook, "definedNames").flatMap((entry) => {
    const [name, formula] = [entry.attr("name"), shownFormula(entry.text.trim())];
    const hidden = entry.flag("hidden") || undefined;
    if (!name || !formula || (hidden && isDead(name, formula))) return [];
    return [compact({ name, formula, sheetIndex: atLeast(0, entry.int("localSheetId")), hidden })];
  });
}
