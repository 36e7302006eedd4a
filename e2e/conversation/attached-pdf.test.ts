import { once } from "node:events";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { expect, test } from "vitest";
import { BUILD_FOLDER } from "../../scripts/build/folder.mjs";

/** A PDF with the text "发票". Like many invoices, it names its font without embedding it. */
const INVOICE = `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 100]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>> endobj
4 0 obj <</Length 41>> stream
BT /F 12 Tf 10 50 Td <53d17968> Tj ET    
endstream endobj
5 0 obj <</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UCS2-H/DescendantFonts[6 0 R]>> endobj
6 0 obj <</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 4>>/DW 1000/FontDescriptor 7 0 R>> endobj
7 0 obj <</Type/FontDescriptor/FontName/STSong-Light/Flags 4/FontBBox[0 -200 1000 900]/ItalicAngle 0/Ascent 880/Descent -120/CapHeight 700/StemV 80>> endobj
trailer <</Root 1 0 R>>`;

test("the built program finds the tables of fonts that no PDF embeds, and draws its pages", async () => {
  const reader = new Worker(join(BUILD_FOLDER, "workers", "document.js"));
  const ask = async (name: string, ...given: unknown[]) => {
    reader.postMessage({ reader: name, given: [Buffer.from(INVOICE), ...given] });
    return (await once(reader, "message"))[0];
  };
  expect(await ask("pdfText")).toEqual({ result: { text: "## Page 1\n发票" } });
  expect(await ask("shownPages", 1)).toMatchObject({ result: { numbers: [1], images: [{ mime: "image/jpeg" }] } });
  await reader.terminate();
});
