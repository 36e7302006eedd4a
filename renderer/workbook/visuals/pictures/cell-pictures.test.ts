import { expect, test } from "vitest";
import { cellsOf } from "../../../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openInGrid } from "../../saving/testing/file-in-grid.ts";
import { placeCellPictures } from "./cell-pictures.ts";

const PICTURES = [7, 8].map(
  (id) =>
    `<cellImage><pic><nvPicPr><cNvPr name="ID_${id}"/></nvPicPr><blipFill><blip r:embed="rId1"/></blipFill></pic></cellImage>`,
);

test("pictures in cells move with the formulas that name them", async () => {
  const cells = [7, 8].map(
    (id, at) =>
      `<row r="${at + 1}"><c r="A${at + 1}" t="str"><f>_xlfn.DISPIMG("ID_${id}",1)</f><v>=DISPIMG("ID_${id}",1)</v></c></row>`,
  );
  const picture = { kind: "image", path: "xl/media/1.png", content: "png" };
  const images = {
    kind: "cellImage",
    path: "xl/cellimages.xml",
    content: mainXml("cellImages", PICTURES.join("")),
    parts: [picture],
  };
  const { sheet, state, opened, save } = await openInGrid(
    smallWorkbook([{ rows: cells.join("") }], { parts: [images] }),
  );
  const places = () =>
    Object.fromEntries(
      placeCellPictures(state, sheet.getSheetId()).map(({ id, row, column }) => [`${row} ${column}`, id]),
    );
  const [red, blue] = Object.values(places());
  expect((await opened.readMedia(red ?? "")).mediaType).toBe("image/png");
  expect(blue).not.toBe(red);

  sheet.getRange("A1:A2").setValues([['=DISPIMG("ID_8",1)'], ['=DISPIMG("ID_7",1)']]);
  sheet.getRange("C2").setValue('=DISPIMG("ID_8",1)');
  sheet.getRange("C3").setValue('=DISPIMG("ID_9",1)');
  sheet.insertRowsBefore(1, 1);
  sheet.getRange("A1").clear();
  expect(places()).toEqual({ "2 0": red, "2 2": blue });
  expect(cellsOf(await save())).toMatchObject({ A3: '=DISPIMG("ID_7",1)' });
});
