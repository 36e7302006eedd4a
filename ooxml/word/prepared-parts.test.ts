import { expect, test } from "vitest";
import { decodeCharRefs } from "../xml/index.ts";
import { FLOATING_MARK, preparedParts } from "./prepared-parts.ts";

const run = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`;
const clause = (level: number, content: string, change = "") =>
  `<w:p><w:pPr><w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="1"/></w:numPr><w:rPr>${change}</w:rPr></w:pPr>${content}</w:p>`;

function written(body: string, more?: Record<string, string>): string {
  return partsOf(body, more)("document");
}

function partsOf(body: string, more: Record<string, string> = {}): (name: string) => string {
  const relations = Object.keys(more).map(
    (name) => `<Relationship Id="${name}" Type="x/${name}" Target="${name}.xml"/>`,
  );
  const parts = {
    "word/document.xml": `<w:document><w:body>${body}</w:body></w:document>`,
    "word/_rels/document.xml.rels": `<Relationships>${relations.join("")}</Relationships>`,
    ...Object.fromEntries(Object.entries(more).map(([name, xml]) => [`word/${name}.xml`, xml])),
  };
  const result = preparedParts(new Map(Object.entries(parts).map(([path, xml]) => [path, Buffer.from(xml)])));
  expect(result.has("word/numbering.xml")).toBe(false);
  return (name) => new TextDecoder().decode(result.get(`word/${name}.xml`));
}

/** Returns what a program shows that only supports paragraphs, runs, tables and changes. */
function shown(body: string, more?: Record<string, string>): string[] {
  const xml = written(body, more);
  expect(xml).not.toMatch(/<w:(?:sdt|fldSimple|fldChar|instrText|sym|moveFrom|moveTo)\b/);
  return xml
    .replace(/<w:tab\/>/g, " ")
    .replace(/<(\/?)w:(ins|del)\b[^>]*(?<!\/)>/g, (_, isEnd: string, kind: string) => (isEnd ? "}" : `${kind}{`))
    .split("</w:p>")
    .map((text) => text.replace(/<[^>]*>/g, ""))
    .filter(Boolean);
}

test("clauses with continuous numbers through all chapters, and proposed ones", () => {
  const numbering = `<w:numbering><w:abstractNum w:abstractNumId="1">
    <w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="chineseCounting"/><w:suff w:val="space"/><w:lvlText w:val="第%1章"/></w:lvl>
    <w:lvl w:ilvl="1"><w:start w:val="1"/><w:lvlRestart w:val="0"/><w:isLgl/><w:lvlText w:val="%1.%2"/></w:lvl>
    </w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num></w:numbering>`;
  const body = [
    clause(0, run("总则")),
    clause(1, run("生效")),
    clause(0, run("价款")),
    clause(1, "<w:del><w:r><w:delText>全部付清</w:delText></w:r></w:del>", "<w:del/>"),
    clause(1, `<w:moveTo>${run("分期付款")}</w:moveTo>`, "<w:ins/>"),
  ];
  expect(shown(body.join(""), { numbering })).toEqual([
    "第一章 总则",
    "1.1 生效",
    "第二章 价款",
    "del{2.2 }del{全部付清}",
    "ins{2.2 }ins{分期付款}",
  ]);
});

test("a section without headers has those of the previous one, and a different first page can have none", () => {
  const reference = '<w:headerReference w:type="default" r:id="h"/>';
  const sections = [
    ...written(
      `<w:p><w:pPr><w:sectPr>${reference}<w:titlePg/></w:sectPr></w:pPr></w:p><w:sectPr><w:cols/></w:sectPr>`,
    ).matchAll(/<w:sectPr>.*?<\/w:sectPr>/g),
  ].map(([xml]) => [xml.includes(reference), xml.includes('w:type="first" r:id=""')]);
  expect(sections).toEqual([
    [true, true],
    [true, true],
  ]);
});

test("text in content controls, fields and symbol fonts is converted", () => {
  const held = (content: string) => `<w:sdt><w:sdtPr><w:id/></w:sdtPr><w:sdtContent>${content}</w:sdtContent></w:sdt>`;
  const ticked = `<w:p>${held('<w:r><w:sym w:font="Wingdings" w:char="F0FE"/></w:r>')}${run("分期付款")}</w:p>`;
  const fraction = `<w:r><w:fldChar w:fldCharType="begin"/><w:instrText>EQ \\f(3,4)</w:instrText><w:fldChar w:fldCharType="end"/></w:r>`;
  const reference = `<w:fldSimple w:instr="REF _a \\r">${run("2.3")}</w:fldSimple>`;
  const table = `<w:tbl>${held(`<w:tr>${held(`<w:tc>${held(`<w:p>${run("甲方")}</w:p>`)}</w:tc>`)}</w:tr>`)}</w:tbl>`;
  expect(shown(`${ticked}<w:p>${run("按")}${fraction}${run("，见")}${reference}</w:p>${table}`)).toEqual([
    "☑分期付款",
    "按3/4，见2.3",
    "甲方",
  ]);
});

test("missing properties of an equation's brackets and bars are added", () => {
  const equation = (settings: string) => `<m:oMath><m:d>${settings}<m:e><m:bar><m:e/></m:bar></m:e></m:d></m:oMath>`;
  const drawn = (settings: string) => written(`<w:p>${equation(settings)}</w:p>`);
  expect(drawn("")).toContain("<m:d><m:dPr/><m:e><m:bar><m:barPr/><m:e/>");
  expect(drawn('<m:dPr><m:begChr m:val="["/></m:dPr>')).toContain('<m:d><m:dPr><m:begChr m:val="["/></m:dPr><m:e>');
});

test("the indents of a list have priority over those of the style, but not over the paragraph's own", () => {
  const numbering = `<w:numbering><w:abstractNum w:abstractNumId="1"><w:lvl w:ilvl="0"><w:lvlText w:val="%1."/>
    <w:pPr><w:ind w:left="420" w:hanging="420"/></w:pPr></w:lvl></w:abstractNum>
    <w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num></w:numbering>`;
  const styles = `<w:styles><w:style w:type="paragraph" w:default="1" w:styleId="a"><w:pPr><w:ind w:right="9" w:firstLine="480"/></w:pPr></w:style></w:styles>`;
  const body = clause(0, run("条")).replace("<w:rPr>", '<w:ind w:left="800"/><w:rPr>');
  expect(written(body, { numbering, styles })).toContain('<w:ind w:left="800" w:right="9" w:hanging="420"/>');
});

test("a seal is moved to the beginning of its paragraph, after a bookmark that contains its position", () => {
  const seal = `<w:r><w:drawing><wp:anchor behindDoc="1"><wp:positionH relativeFrom="column"><wp:posOffset>1270000</wp:posOffset></wp:positionH>
    <wp:positionV relativeFrom="paragraph"><wp:align>top</wp:align></wp:positionV><wp:wrapNone/>
    <a:graphic><a:graphicData><pic:pic/></a:graphicData></a:graphic></wp:anchor></w:drawing></w:r>`;
  const [, name = ""] =
    /<w:p><w:bookmarkStart w:name="([^"]*)"/.exec(written(`<w:p>${run("甲方")}${seal}</w:p>`)) ?? [];
  expect(JSON.parse(decodeCharRefs(name).slice(FLOATING_MARK.length))).toEqual({
    across: { from: "column", offset: 100 },
    down: { from: "paragraph", offset: 0, align: "top" },
    isWrapped: false,
    isBehind: true,
  });
});

test("a text box has a position like a seal, a frame, and no white background that would cover text", () => {
  const box = (style: string, more: string) =>
    written(`<w:p>${run("日期")}<w:r><w:pict><v:shape style="${style}" ${more}><v:textbox><w:txbxContent><w:p>${run("见证人")}</w:p>
      </w:txbxContent></v:textbox></v:shape></w:pict></w:r></w:p>`);
  const floating = box(
    "position:absolute;margin-left:1in;margin-top:-8pt;width:90pt;height:30pt;mso-position-horizontal-relative:page",
    'fillcolor="white [3201]" strokecolor="#4472c4 [3204]"',
  );
  const [, name = ""] = /<w:p><w:bookmarkStart w:name="([^"]*)"/.exec(floating) ?? [];
  expect(JSON.parse(decodeCharRefs(name).slice(FLOATING_MARK.length))).toEqual({
    across: { from: "page", offset: 72 },
    down: { from: "paragraph", offset: -8 },
    isWrapped: false,
    isBehind: false,
  });
  expect(floating).toMatch(/<v:rect style="width:90pt;height:30pt" fillcolor="none"><v:stroke color="#4472c4"/);
  expect(box("width:90pt", 'stroked="f" fillcolor="#ffc000"')).toMatch(
    /日期<.*<v:rect style="width:90pt" fillcolor="#ffc000"><v:textbox>/,
  );
});

test("notes have the same marks as on the page, and typed marks aren't changed", () => {
  const note = (kind: string, id: number, more = "") => `<w:r><w:${kind}Reference w:id="${id}"${more}/></w:r>`;
  const noted = (kind: string, id: number) =>
    `<w:${kind}s><w:${kind} w:id="${id}"><w:p><w:r><w:${kind}Ref/></w:r>${run("注")}</w:p></w:${kind}></w:${kind}s>`;
  const settings = '<w:sectPr><w:footnotePr><w:numFmt w:val="decimalEnclosedCircle"/></w:footnotePr></w:sectPr>';
  const own = ' w:customMarkFollows="1"';
  const body = `<w:p>${run("价")}${note("footnote", 4, own)}${run("*")}${note("footnote", 5)}${note("endnote", 2)}</w:p>`;
  const parts = partsOf(body + settings, { footnotes: noted("footnote", 5), endnotes: noted("endnote", 2) });
  const words = ["document", "footnotes", "endnotes"].map((name) => parts(name).replace(/<[^>]*>/g, ""));
  expect(words).toEqual(["价*①i", "①注", "i注"]);
});

test("proposed changes have their author, also rows of tables, and a footer contains no stored page number", () => {
  const row = `<w:tbl><w:tr><w:trPr><w:del w:author="王"/></w:trPr><w:tc><w:p>${run("旧机")}</w:p></w:tc></w:tr></w:tbl>`;
  const footer = `<w:ftr><w:p>${run("第")}<w:fldSimple w:instr="PAGE">${run("27")}</w:fldSimple>${run("页")}</w:p></w:ftr>`;
  const parts = partsOf(`<w:p><w:ins w:author="李">${run("9%")}</w:ins></w:p>${row}`, { footer });
  expect(parts("document")).toMatch(/<w:ins w:date="李"><w:r><w:t>9%.*<w:del w:date="王"><w:r><w:t>旧机/);
  expect(parts("footer").replace(/<[^>]*>/g, "")).toBe("第…页");
});
