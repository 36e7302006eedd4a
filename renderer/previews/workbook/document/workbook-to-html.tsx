/** Converts a workbook to an HTML document with a section for each sheet. The page shows one section at a time. */
import { renderToStaticMarkup } from "react-dom/server";
import cellStyles from "../cells.css?inline";
import drawingStyles from "../drawings/drawings.css?inline";
import type { CellLook, WorkbookPreview } from "../protocol.ts";
import { modelOf } from "../sheet-model.ts";
import documentStyles from "./document.css?inline";
import { Worksheet } from "./worksheet.tsx";

/** Characters that could end a CSS value. Valid values never contain them. */
const ENDS_VALUE = /[<>{};]/;
/** An embedded picture. Its data URL is the only valid value with a semicolon. */
const HELD_PICTURE = /url\("data:image\/[\w+-]+;base64,[\w+/=]*"\)/g;

const propertyOf = (name: string) => name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);

export function workbookToHtml({ sheets, looks, activeSheet }: WorkbookPreview, title: string): string {
  const page = (
    <html lang="zh-CN">
      <head>
        <meta charSet="utf-8" />
        <title>{title}</title>
        <style>{[cellStyles, documentStyles, drawingStyles, looksToCss(looks)].join("\n")}</style>
      </head>
      <body>
        {sheets.map((sheet, at) => (
          <section key={sheet.name} className="sheet" aria-label={sheet.name} hidden={at !== activeSheet}>
            {sheet.rowCount > 0 && <Worksheet model={modelOf(sheet)} looks={looks} />}
          </section>
        ))}
      </body>
    </html>
  );
  return `<!doctype html>${renderToStaticMarkup(page)}`;
}

/** Creates a CSS class for each format: `look-0`, `look-1`… */
function looksToCss(looks: readonly CellLook[]): string {
  const rules = looks.map((look, index) => {
    const declarations = Object.entries(look).flatMap(([name, value]) => {
      const text = typeof value === "number" ? `${value}px` : String(value);
      return ENDS_VALUE.test(text.replace(HELD_PICTURE, "")) ? [] : [`${propertyOf(name)}:${text}`];
    });
    return `.look-${index}{${declarations.join(";")}}`;
  });
  return rules.join("\n");
}
