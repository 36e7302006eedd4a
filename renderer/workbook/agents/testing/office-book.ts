import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";

const text = (cell: string, value: string) => `<c r="${cell}" t="str"><v>${value}</v></c>`;
const formula = (cell: string, value: string) => `<c r="${cell}"><f>${value}</f></c>`;

/**
 * A workbook with orders, a budget that summarises them, and a list. It has merged cells, a filter, rules, a defined
 * name, and hidden rows and columns.
 */
export function officeBook(): Uint8Array {
  const orders = [3, 4, 5, 6, 7, 8].map(
    (row) => `<row r="${row}">${text(`A${row}`, `i${row}`)}<c r="B${row}"><v>${row * row * 7}</v></c>
      ${formula(`C${row}`, `B${row}*2`)}${formula(`D${row}`, `SUM(B$3:B${row})`)}</row>`,
  );
  const budget = [2, 3, 4, 5, 6].map(
    (
      row,
    ) => `<row r="${row}">${text(`A${row}`, `i${row + 1}`)}${formula(`B${row}`, `SUMIF(Orders!$A$3:$A$8,A${row},Orders!$B$3:$B$8)`)}
      ${formula(`C${row}`, `Orders!C${row + 1}+B${row}`)}</row>`,
  );
  const rules = `<conditionalFormatting sqref="B3:B8"><cfRule type="cellIs" dxfId="0" priority="1" operator="greaterThan">
      <formula>100</formula></cfRule></conditionalFormatting>
    <dataValidations count="1"><dataValidation type="list" allowBlank="1" showErrorMessage="1" sqref="A3:A8">
      <formula1>List!$A$1:$A$4</formula1></dataValidation></dataValidations>`;
  const list = [1, 2, 3, 4].map(
    (row) => `<row r="${row}">${text(`A${row}`, `i${row}`)}<c r="B${row}"><v>${row}</v></c></row>`,
  );
  return smallWorkbook(
    [
      {
        name: "Orders",
        rows: `<row r="1">${text("A1", "Orders")}</row><row r="2">${text("A2", "Item")}${text("B2", "Amount")}${text("C2", "Twice")}</row>
          ${orders.join("")}<row r="10">${formula("B10", "SUM(B3:B8)")}${formula("C10", "B10/SUM(Amounts)")}</row>`,
        after: `<autoFilter ref="A2:D8"/><mergeCells count="1"><mergeCell ref="A1:D1"/></mergeCells>${rules}`,
      },
      {
        name: "Budget",
        rows: `<row r="1">${text("A1", "Budget")}</row>${budget.join("")}<row r="8">${formula("B8", "SUM(B2:B6)")}</row>`,
        after: '<mergeCells count="1"><mergeCell ref="A1:C1"/></mergeCells>',
      },
      { name: "List", rows: list.join("") },
      {
        name: "Found",
        rows: `<row r="1"><c r="A1" cm="1"><f t="array" ref="A1:A4">_xlfn._xlws.FILTER(Orders!A3:A8,Orders!B3:B8&gt;150)</f><v>i5</v></c>
          <c r="C1"><f t="array" ref="C1:C4">List!B1:B4*10</f><v>10</v></c></row>`,
      },
    ],
    { after: '<definedNames><definedName name="Amounts">Orders!$B$3:$B$8</definedName></definedNames>' },
  );
}
