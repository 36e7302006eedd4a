import { createHash, randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { basename, resolve } from "node:path";
import { isWriteProtected } from "../../machine/index.ts";
import {
  bufferView,
  contentOf,
  contentOfSync,
  extensionOf,
  listZip,
  PackageError,
  XmlError,
} from "../../ooxml/index.ts";
import { compact, errorCode } from "../../shared/index.ts";
import type { WorkbookFile } from "../../shared/workbook/index.ts";
import { convertCsv } from "./converting/csv.ts";
import { convertXls } from "./converting/xls.ts";
import { openPackage, WorkbookError, type WorkbookPackage } from "./package/index.ts";
import { readPowerQueries } from "./power-queries.ts";
import { DEFAULT_SHORT_DATE } from "./reading/formats/number-formats.ts";
import { readsOf, type WorkbookReads } from "./reading/reads.ts";
import { readWorkbook } from "./reading/workbook.ts";
import type { FormerParts } from "./saving/draft/removed-paths.ts";

/** A snapshot in memory: it holds nothing open, and later changes of the file don't reach it. */
export interface OpenedWorkbook extends WorkbookReads {
  readonly file: WorkbookFile;
  readonly package: WorkbookPackage;
  readonly former: FormerParts;
}

interface OpenOptions {
  /** The system's pattern for short dates. */
  readonly shortDateFormat?: string;
  /** The parts of the file before the save from which this one results. */
  readonly former?: FormerParts;
  /** The maximum number of lines, for a preview of a long text. */
  readonly maxLines?: number;
}

export async function openWorkbookFile(path: string, options?: OpenOptions): Promise<OpenedWorkbook> {
  const opened = await openWorkbookBytes(await readFile(path), basename(path), options);
  const readOnly = await isWriteProtected(path);
  return { ...opened, file: { ...opened.file, path: resolve(path), readOnly } };
}

export async function openWorkbookBytes(
  bytes: Uint8Array,
  name: string,
  { shortDateFormat = DEFAULT_SHORT_DATE, former = NONE, maxLines }: OpenOptions = {},
): Promise<OpenedWorkbook> {
  try {
    const convert = converterFor(bufferView(bytes), extensionOf(name));
    const opened = await openPackage({
      entries: listZip(convert ? await convert(bytes, maxLines) : bytes),
      inflate: contentOf,
      inflateSync: contentOfSync,
      asXml: bufferView,
    });
    const reading = readWorkbook(opened, shortDateFormat);
    const sessionId = randomUUID();
    const sha256 = createHash("sha256").update(bytes).digest("hex");
    // A package under the name of another format must not be saved under that name either.
    const needsSaveAs = convert !== undefined || IMPORTED.has(extensionOf(name));
    const file = {
      ...compact({ sessionId, name, sha256, readOnly: false, powerQueries: readPowerQueries(opened) }),
      ...(needsSaveAs && { needsSaveAs }),
      ...reading.contents,
    };
    const reads = withRemoved(readsOf(opened, reading, sessionId), opened, former);
    return { file, package: opened, former, ...reads };
  } catch (error) {
    throw asWorkbookError(error);
  }
}

const NONE: FormerParts = { sheets: new Map(), pivots: new Map() };

/**
 * A sheet that undo has brought back shows its pictures and pivot tables before a save puts them into the file again.
 */
function withRemoved(reads: WorkbookReads, { parts }: WorkbookPackage, { sheets }: FormerParts): WorkbookReads {
  if (sheets.size === 0) return reads;
  return {
    ...reads,
    readMedia(visualId) {
      const [, former] = [...sheets].find(([sheetId]) => visualId.startsWith(`${sheetId}-`)) ?? [];
      return (former ?? reads).readMedia(visualId);
    },
    readPivotDefinition(request) {
      const former = [...sheets.values()].findLast((one) => one.package.parts.entry(request.path));
      return (parts.entry(request.path) ? reads : (former ?? reads)).readPivotDefinition(request);
    },
  };
}

const IMPORTED = new Set(["xls", "csv", "tsv"]);
const ZIP_SIGNATURE = "504b0304";
const COMPOUND_SIGNATURE = "d0cf11e0";
/** Matches the oldest format, in which files begin with the first record of a sheet. */
const OLDEST_XLS = /^09(00|02|04|08)/;

type Converter = (bytes: Uint8Array, maxLines?: number) => Promise<Uint8Array>;

/** The content decides before the name does: exports are often called what they are not. */
function converterFor(bytes: Buffer, extension: string): Converter | undefined {
  const signature = bytes.toString("hex", 0, 4);
  if (signature === ZIP_SIGNATURE) return undefined;
  if (signature === COMPOUND_SIGNATURE) {
    if (bytes.includes("EncryptedPackage", 0, "utf16le"))
      throw new WorkbookError("XLSX_ENCRYPTED", "The workbook is protected by a password.");
    return convertXls;
  }
  if (!IMPORTED.has(extension)) return undefined;
  if (extension !== "xls") return convertCsv;
  if (OLDEST_XLS.test(signature) || /^\W*</.test(bytes.toString("latin1", 0, 256))) return convertXls;
  // The converter would show any other bytes as a text in a cell. Wide letters have zeros, and say so at the start.
  if (bytes.includes(0) && !/^(fffe|feff)/.test(signature))
    throw new WorkbookError("XLSX_NOT_A_WORKBOOK", "The file is not a workbook.");
  return convertCsv;
}

function asWorkbookError(cause: unknown): unknown {
  if (errorCode(cause) === "ERR_STRING_TOO_LONG")
    return new WorkbookError("XLSX_UNSAFE", "A part of the workbook is too large.", { cause });
  if (!(cause instanceof PackageError || cause instanceof XmlError)) return cause;
  if (cause.code === "PPTX_NOT_AN_ARCHIVE")
    return new WorkbookError("XLSX_NOT_A_WORKBOOK", "The file is not a workbook, or it is cut short.", { cause });
  return new WorkbookError(cause.code === "PPTX_ARCHIVE_UNSAFE" ? "XLSX_UNSAFE" : "XLSX_DAMAGED", cause.message, {
    cause,
  });
}
