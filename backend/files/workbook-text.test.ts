import { utils, write } from "@e965/xlsx";
import { expect, test } from "vitest";
import { workbookText } from "./workbook-text.ts";

function book(bookType: "xlsx" | "xls"): Uint8Array {
  const cell = (v: number, z?: string) => ({ t: "n" as const, v, ...(z && { z }) });
  const sales = utils.aoa_to_sheet([["日期", "收入", "占比"], [], ["合计", 0.1 + 0.2]]);
  Object.assign(sales, { A2: cell(46_200.5, "yyyy-mm-dd"), B2: cell(12_345.678, "#,##0.00"), C2: cell(0.256, "0.0%") });
  const workbook = utils.book_new();
  utils.book_append_sheet(workbook, sales, "三季度 销售");
  utils.book_append_sheet(workbook, utils.aoa_to_sheet([[null, "第一行\n第二行"], [], [true]]), "备注");
  return write(workbook, { type: "buffer", bookType });
}

test.each(["xlsx", "xls"] as const)(
  "an .%s is read sheet by sheet, with its dates and numbers as shown",
  async (type) => {
    expect(await workbookText(book(type), `a.${type}`)).toBe(
      [
        "# 三季度 销售",
        "日期 | 收入 | 占比",
        "2026-06-27 | 12,345.68 | 25.6%",
        "合计 | 0.3",
        "",
        "# 备注",
        " | 第一行 第二行",
        "TRUE",
      ].join("\n"),
    );
  },
);
