import type { WorkbookExportPdfRequest } from "./bridge/index.ts";

/** The layout with its paper, which goes after the layout's own styles and overrules them. */
export function printableHtml({
  html,
  landscape,
  pageSize,
  margins,
  scale,
}: Omit<WorkbookExportPdfRequest, "fileName">): string {
  const inches = (value: number) => `${value}in`;
  // Of a custom size the larger side lies along the page when it is turned.
  const size =
    typeof pageSize === "string"
      ? `${pageSize === "Tabloid" ? "11in 17in" : pageSize.toLowerCase()} ${landscape ? "landscape" : "portrait"}`
      : (landscape ? [pageSize.height, pageSize.width] : [pageSize.width, pageSize.height]).map(inches).join(" ");
  const { top, right, bottom, left } = margins;
  const margin = [top, right, bottom, left].map(inches).join(" ");
  // The zoom of the document itself would change the margins, too.
  const style = `<style>@page{size:${size};margin:${margin}}body{zoom:${scale}}</style>`;
  // Given as a function, since the layout may hold "$&" and its like.
  return /<\/head>/i.test(html) ? html.replace(/<\/head>/i, (end) => style + end) : style + html;
}
