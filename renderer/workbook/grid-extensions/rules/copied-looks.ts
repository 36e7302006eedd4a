/**
 * Copied cells are formatted as they are displayed, including colours from conditional formats and number formats. In
 * another workbook, these colours would become permanent. So such cells carry their own format in an attribute.
 */
import type { IStyleData, Worksheet } from "@univerjs/core";
import { ConditionalFormattingService } from "@univerjs/sheets-conditional-formatting";
import { ISheetClipboardService } from "@univerjs/sheets-ui";
import { z } from "zod";
import { isRecord, parsedJson } from "../../../../shared/index.ts";
import { type Disposer, type GridRuntime, htmlReaderOf, wrapMethod } from "../../grid/index.ts";
import { worksheetAt } from "../worksheet-at.ts";

const ATTRIBUTE = "data-own-look";

const color = z.object({ rgb: z.string() }).nullable();
const flag = z.literal([0, 1]).nullable();
const line = z.object({ s: z.literal([0, 1]) }).nullable();
const look = z.object({ bg: color, cl: color, bl: flag, it: flag, ul: line, st: line }).partial();
const LOOKS = look.keyof().options;

/**
 * A cell's column in the table, since merged cells leave gaps, and its own format for the changed properties. Null
 * means none.
 */
const carried = z.tuple([z.int().min(0), look]);

export function copyWithOwnFormats(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const rules = injector.get(ConditionalFormattingService);
  let sheet: Worksheet | undefined;
  let firstColumn = 0;
  const hook = injector.get(ISheetClipboardService).addClipboardHook({
    id: "quorvel-copied-looks",
    onBeforeCopy(unitId, subUnitId, { startColumn }) {
      sheet = worksheetAt(runtime, unitId, subUnitId);
      firstColumn = startColumn;
    },
    onCopyCellStyle(row, column) {
      if (!sheet) return null;
      const ofRules = rules.composeStyle(sheet.getUnitId(), sheet.getSheetId(), row, column)?.style;
      const shown: IStyleData = { ...sheet.getCell(row, column)?.interceptorStyle, ...ofRules };
      const keys = LOOKS.filter((key) => key in shown);
      if (keys.length === 0) return null;
      const own = sheet.getComposedCellStyleByCellData(row, column, sheet.getCellRaw(row, column));
      const text = JSON.stringify([
        column - firstColumn,
        Object.fromEntries(keys.map((key) => [key, own[key] ?? null])),
      ]);
      return { [ATTRIBUTE]: text.replace(/[&"<>]/g, (one) => `&#${one.charCodeAt(0)};`) };
    },
    onAfterCopy() {
      sheet = undefined;
    },
  });
  const reader = htmlReaderOf(runtime);
  const unwrap =
    reader &&
    wrapMethod(reader, "convert", (convert) => (html) => {
      const read = convert(html);
      for (const { row, column, own } of ownLooks(html)) {
        const cell = read.cellMatrix.getValue(row, column);
        if (!cell || !isRecord(cell.s)) continue;
        const kept = Object.entries({ ...cell.s, ...own }).filter(([, value]) => value !== null);
        cell.s = Object.fromEntries(kept);
      }
      return read;
    });
  return () => {
    hook.dispose();
    unwrap?.();
  };
}

function ownLooks(html: string) {
  if (!html.includes(ATTRIBUTE)) return [];
  const table = new DOMParser().parseFromString(html, "text/html").querySelector("table");
  return [...(table?.rows ?? [])].flatMap((line, row) =>
    [...line.cells].flatMap((one) => {
      const read = carried.safeParse(parsedJson(one.getAttribute(ATTRIBUTE) ?? "")).data;
      return read ? [{ row, column: read[0], own: read[1] }] : [];
    }),
  );
}
