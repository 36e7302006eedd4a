import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import { type FilterColumn, filterColumnSchema, filterColumnStateSchema } from "../../../../shared/workbook/index.ts";
import { itemsOf, textAttr } from "../attributes.ts";
import { differentialStyle, type Formats } from "../formats/styles.ts";

/** What a filter asks of its columns. Absent when it lets every row through. */
export function readFilterColumns(filter: XmlElement | undefined, formats: Formats): FilterColumn[] | undefined {
  const columns = (filter?.all("filterColumn") ?? []).flatMap((column) => {
    const colId = column.int("colId") ?? 0;
    if (column.children.every(({ name }) => name === "extLst")) return [];
    const read = filterColumnStateSchema.safeParse(compact({ colId, ...criteriaOf(column, formats) }));
    // Ten highest, dates by their month and the like.
    return read.data ?? filterColumnSchema.safeParse({ colId }).data ?? [];
  });
  return columns.length > 0 ? columns : undefined;
}

function criteriaOf(column: XmlElement, formats: Formats): Partial<FilterColumn> {
  const [values, customs, color] = ["filters", "customFilters", "colorFilter"].map((name) => column.child(name));
  if (customs)
    return {
      customs: {
        ...(customs.flag("and") && { and: true }),
        filters: customs.all("customFilter").map((one) =>
          compact({
            val: textAttr(one, "val") ?? "",
            operator: one.attr("operator") as "equal" | undefined,
          }),
        ),
      },
    };
  if (color) {
    const dxf = itemsOf(formats.styleSheet, "dxfs")[color.int("dxfId") ?? -1];
    const style = dxf && differentialStyle(dxf, formats);
    const isFill = color.flag("cellColor") ?? true;
    return { color: { of: isFill ? "fill" : "font", value: (isFill ? style?.fillColor : style?.fontColor) ?? null } };
  }
  if (!values || values.child("dateGroupItem")) return {};
  return compact({
    values: values.all("filter").map((one) => textAttr(one, "val") ?? ""),
    blank: values.flag("blank") || undefined,
  });
}
