import { expect, test } from "vitest";
import { pdfText } from "./index.ts";

/** LibreOffice's replacement of symbol fonts, with a tick, a sign for "at most", an empty box and a missing sign. */
const OPEN_SYMBOL =
  "eNorKSpNZWBncGBgYjBIzk0sYGJhFWFgYOQBYqH0nMq0TSH7ZBgYmHQYGBjeZKQmpvAJR6gD2TVAbJYBFOCtZN0NZG8BYpWM3JIKyYVMS4DsH0AskpOfnMgwneE6UL8CkM+Tm1hRwCjPDDSf4QYQKzAwAsk0uR0d196ej+e3+cogz8EAAgdSBLeD6Ofxd2YxuDAwsJWwKQK5HEA3QgBQH2vPPzdGY3YFoLw/WwnYJGTAChZhZeCH6mEC8pkYxEBamcFqmd4wuLD5Mkxmi2G4CzRlDYgPNhliEsj/bCA+EzMLwwgHIgymDL4MSQxlwBAEhhFTCmsoAzMwzTAYCyoKqioKKrowKfxTYZzxL4M19NdqF5azwDCczPCH9R8w1viAQSjOxszEzMbOpG5mbCTMwHpb+eP/N/354e2bU5NCyhnr2BSNt//b+u/Uv6ueboy7PIr/PWdqBdp0Fxh9tSwLgDZxAm0yVRQVFGVkFGW8y7LgTw7zlN8JSUksC7L/TfrXn8F4ExS/a0DphPUExGUgVzEDXcfoxLLgd8I01hNTWBb8OsN64pcFsX4AAB12cW8=";

const stream = (content: Buffer | string, head = "") => {
  const hex = Buffer.from(content).toString("hex");
  return `<<${head}/Filter[/ASCIIHexDecode${head && "/FlateDecode"}]/Length ${hex.length + 1}>>stream\n${hex}>\nendstream`;
};

/** The words of a page on which each has a font of its own. Their codes are hexadecimal. */
async function told(...words: readonly (readonly [font: string, codes: string])[]): Promise<string[] | undefined> {
  const shown = words.map(([, codes], at) => `BT /F${at} 10 Tf ${10 + at * 40} 100 Td <${codes}> Tj ET`);
  const codes = ["F050", "F0A3", "F0A3", "F061"].map((code, at) => `<0${at + 1}> <${code}>`);
  const objects = [
    "<</Type/Catalog/Pages 2 0 R>>",
    "<</Type/Pages/Count 1/Kids[3 0 R]>>",
    `<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 200]/Contents 4 0 R/Resources<</Font<<${words.map(([font], at) => `/F${at}<</Type/Font${font}>>`).join("")}>>>>>>`,
    stream(shown.join("\n")),
    "<</Type/FontDescriptor/FontName/BAAAAA+OpenSymbol/Flags 4/FontBBox[0 0 1000 1000]/Ascent 800/Descent -200/FontFile2 6 0 R>>",
    stream(Buffer.from(OPEN_SYMBOL, "base64"), "/Length1 1000"),
    stream(
      `begincmap 1 begincodespacerange <00> <FF> endcodespacerange 4 beginbfchar ${codes.join(" ")} endbfchar endcmap`,
    ),
  ];
  const body = objects.map((object, at) => `${at + 1} 0 obj ${object} endobj`).join("\n");
  const { text } = await pdfText(Buffer.from(`%PDF-1.4\n${body}\ntrailer<</Root 1 0 R>>\n%%EOF`));
  return text?.replace("## Page 1", "").trim().split(/\s+/);
}

const named = (name: string) => `/Subtype/Type1/BaseFont/${name}`;

test("characters of symbol fonts are read as the symbols that they show", async () => {
  const fonts = ["ZapfDingbats", "ZapfDingbats/Encoding/ZapfDingbats", "Wingdings", "Helvetica"];
  const words = fonts.map((name) => [named(name), "3438"] as const);
  expect(await told(...words, [named("Symbol"), "61A335"])).toEqual(["✔✘", "✔✘", "📄🖱", "48", "α≤5"]);
});

test("symbols of fonts that LibreOffice embeds are recognised by their outlines", async () => {
  const font =
    "/Subtype/TrueType/BaseFont/BAAAAA+OpenSymbol/FirstChar 1/LastChar 4/Widths[787 794 890 365]/FontDescriptor 5 0 R/ToUnicode 7 0 R";
  expect(await told([font, "01"], [font, "02"], [font, "03"], [font, "04"])).toEqual(["✓", "≤", "◻", "\ufffd"]);
  const unknown = font.replace("BAAAAA+OpenSymbol", "CIDFont+F1");
  expect(await told([unknown, "01"], [unknown, "04"])).toEqual(["✓", "\ufffd"]);
});
