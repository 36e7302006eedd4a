import { expect, test } from "vitest";
import { mainXml, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { buildXlsxPreview } from "../reading/preview.ts";

const run = (text: string) => `<m:r><m:t>${text}</m:t></m:r>`;
const part = (name: string, text: string) => `<m:${name}>${run(text)}</m:${name}>`;

/** The equation of a shape in the converted document. */
async function equationIn(omml: string): Promise<string> {
  const shape = `<xdr:sp><xdr:nvSpPr><xdr:cNvPr name="公式"/></xdr:nvSpPr><xdr:spPr/><xdr:txBody><p><m><m:oMathPara><m:oMath>${omml}</m:oMath></m:oMathPara></m></p></xdr:txBody></xdr:sp>`;
  const plain = shape.replace(/<m>.*<\/m>/, "<r><t>no equation</t></r>");
  const content = `<xdr:twoCellAnchor><xdr:from><xdr:col>0</xdr:col></xdr:from><xdr:to><xdr:col>3</xdr:col><xdr:row>4</xdr:row></xdr:to>
    <AlternateContent><Choice>${shape}</Choice><Fallback>${plain}</Fallback></AlternateContent></xdr:twoCellAnchor>`;
  const drawing = {
    kind: "drawing",
    path: "xl/drawings/drawing1.xml",
    content: mainXml("xdr:wsDr", content, 'xmlns:xdr="urn:d" xmlns:m="urn:m"'),
  };
  const bytes = smallWorkbook([{ after: '<drawing r:id="rId1"/>', parts: [drawing] }]);
  const preview = await buildXlsxPreview(bytes, { evaluates: true, title: "" });
  return (preview.mode === "html" && /<math.*<\/math>/.exec(preview.html)?.[0].replace(/<\/?mrow>/g, "")) || "none";
}

test.each<[what: string, omml: string, mathml: string]>([
  [
    "fraction",
    `<m:f>${part("num", "a+1")}${part("den", "2b")}</m:f>`,
    "<mfrac><mi>a</mi><mo>+</mo><mn>1</mn><mn>2</mn><mi>b</mi></mfrac>",
  ],
  ["power", `<m:sSup>${part("e", "x")}${part("sup", "2")}</m:sSup>`, "<msup><mi>x</mi><mn>2</mn></msup>"],
  [
    "root",
    `<m:rad><m:radPr><m:degHide m:val="1"/></m:radPr><m:deg/>${part("e", "y")}</m:rad>`,
    "<msqrt><mi>y</mi></msqrt>",
  ],
  [
    "sum",
    `<m:nary><m:naryPr><m:chr m:val="∑"/><m:limLoc m:val="undOvr"/><m:supHide m:val="1"/></m:naryPr>${part("sub", "i")}${part("sup", "n")}${part("e", "k")}</m:nary>`,
    '<munder><mo largeop="true">∑</mo><mi>i</mi></munder><mi>k</mi>',
  ],
  [
    "choice in brackets",
    `<m:d><m:dPr><m:begChr m:val="{"/><m:endChr m:val=""/></m:dPr><m:e><m:eqArr>${part("e", "1")}${part("e", "&lt;")}</m:eqArr></m:e></m:d>`,
    '<mo stretchy="true">{</mo><mtable><mtr><mtd><mn>1</mn></mtd></mtr><mtr><mtd><mo>&lt;</mo></mtd></mtr></mtable><mo stretchy="true"></mo>',
  ],
])("shows a %s", async (_, omml, mathml) => {
  expect(await equationIn(omml)).toBe(`<math display="block">${mathml}</math>`);
});
