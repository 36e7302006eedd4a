import type { WorkbookExportPdfRequest } from "./bridge/index.ts";

/**
 * The outer borders of a table extend beyond its cells by half their width, and the browser cuts off anything in the
 * margins. So the margins are reduced by this length in inches, which is enough for the thickest borders.
 */
const ROOM_FOR_LINES = 1 / 32;

/** Adds the paper format to a print layout. Its styles come after those of the layout, and override them. */
export function printableHtml({
  html,
  landscape,
  pageSize,
  margins,
  scale,
}: Omit<WorkbookExportPdfRequest, "fileName">): string {
  const inches = (value: number) => `${value}in`;
  // In landscape, the longer side of a custom paper size becomes the width.
  const size =
    typeof pageSize === "string"
      ? `${pageSize === "Tabloid" ? "11in 17in" : pageSize.toLowerCase()} ${landscape ? "landscape" : "portrait"}`
      : (landscape ? [pageSize.height, pageSize.width] : [pageSize.width, pageSize.height]).map(inches).join(" ");
  const { top, right, bottom, left } = margins;
  const [above = 0, beside = 0, below = 0, before = 0] = [top, right, bottom, left].map((side) =>
    Math.min(side, ROOM_FOR_LINES),
  );
  const margin = [top - above, right - beside, bottom - below, left - before].map(inches).join(" ");
  // At the bottom, cells may use this space. Otherwise, rows that exactly fill a page would not fit together with their
  // borders.
  const padding = [above, beside, 0, before].map((side) => inches(side / scale)).join(" ");
  // The zoom applies to the body, since that of the document would also change the margins.
  const body = `zoom:${scale};padding:${padding};box-decoration-break:clone`;
  const style = `<style>@page{size:${size};margin:${margin}}body{${body}}</style>`;
  // The replacement is a function, since the layout may contain "$&" and similar patterns.
  return /<\/head>/i.test(html) ? html.replace(/<\/head>/i, (end) => style + end) : style + html;
}
