/** Draws sparklines as pictures behind the text of their cells. */
import { renderToStaticMarkup } from "react-dom/server";
import { parseCell, type SparklineGroup, type WorksheetMetadata } from "../../../../shared/workbook/index.ts";
import { Sparkline } from "../../../sheet-drawings/index.ts";
import type { AreaReader } from "./areas.ts";
import type { CellPicture } from "./looks.ts";
import type { PlacedMarks } from "./marks.ts";
import { svgAddress } from "./svg-address.ts";

function pictureOf(group: SparklineGroup, values: readonly (number | null)[]): CellPicture {
  // The outer SVG is only needed for stretching the drawing.
  const drawing = renderToStaticMarkup(<Sparkline values={values} {...group} />);
  const address = svgAddress(100, 26, drawing, 'preserveAspectRatio="none"');
  return { image: `url("${address}")`, size: "calc(100% - 6px) calc(100% - 4px)", position: "center" };
}

export function sparklineMarks({ name, sparklines }: WorksheetMetadata, read: AreaReader): PlacedMarks[] {
  return sparklines.flatMap((group) =>
    group.cells.flatMap(({ cell, sourceRef }) => {
      const place = parseCell(cell);
      const values = read(sourceRef, name).map((point) => (typeof point?.value === "number" ? point.value : null));
      return place && values.length > 0 ? [{ ...place, pictures: [pictureOf(group, values)] }] : [];
    }),
  );
}
