/** A workbook as one HTML document, a section for each sheet. The page that shows it turns from one to another. */
import { renderToStaticMarkup } from "react-dom/server";
import drawingStyles from "../drawings/drawings.css?inline";
import type { WorkbookPreview } from "../protocol.ts";
import { modelOf } from "../sheet-model.ts";
import documentStyles from "./document.css?inline";
import { looksToCss } from "./look-css.ts";
import { Worksheet } from "./worksheet.tsx";

export function workbookToHtml({ sheets, looks, activeSheet }: WorkbookPreview, title: string): string {
  const page = (
    <html lang="zh-CN">
      <head>
        <meta charSet="utf-8" />
        <title>{title}</title>
        <style>{[documentStyles, drawingStyles, looksToCss(looks)].join("\n")}</style>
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
