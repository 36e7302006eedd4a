import { expect, test } from "vitest";
import { wordText } from "./word-text.ts";

type Part = "styles" | "numbering" | "settings" | "footnotes" | "comments" | "header" | "chart";

/** Returns the text of a document with this body. The root elements of other parts have the names of their parts. */
function read(body: string, parts: Partial<Record<Part, string>> = {}): string {
  const files = Object.entries(parts).map(([name, xml]) => [`word/${name}.xml`, xml]);
  const relations = Object.keys(parts).map(
    (name) => `<Relationship Id="${name}" Type="x/${name}" Target="${name}.xml"/>`,
  );
  const all = [
    ["word/document.xml", `<w:document><w:body>${body}</w:body></w:document>`],
    ["word/_rels/document.xml.rels", `<Relationships>${relations.join("")}</Relationships>`],
    ...files,
  ];
  return wordText(new Map(all.map(([path = "", xml]) => [path, Buffer.from(xml ?? "")])));
}

const run = (text: string, look = "") => `<w:r><w:rPr>${look}</w:rPr><w:t>${text}</w:t></w:r>`;
const WHITE = '<w:color w:val="FFFFFF"/>';
const paragraph = (content: string, properties = "") => `<w:p><w:pPr>${properties}</w:pPr>${content}</w:p>`;
const cell = (content = "", properties = "") => `<w:tc><w:tcPr>${properties}</w:tcPr>${paragraph(content)}</w:tc>`;
const field = (code: string, result = "") =>
  `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText>${code}</w:instrText></w:r>${
    result && `<w:r><w:fldChar w:fldCharType="separate"/></w:r>${result}`
  }<w:r><w:fldChar w:fldCharType="end"/></w:r>`;

const SEAL = `<w:r><w:drawing><wp:anchor><wp:positionH><wp:posOffset>1270050</wp:posOffset></wp:positionH>
  <wp:docPr id="1" descr="公章"/><a:graphic><a:graphicData><pic:pic/></a:graphicData></a:graphic></wp:anchor></w:drawing></w:r>`;
const BOX = ["mc:Choice", "mc:Fallback"]
  .map(
    (name) =>
      `<${name}><w:pict><v:textbox><w:txbxContent>${paragraph(run("急件"))}</w:txbxContent></v:textbox></w:pict></${name}>`,
  )
  .join("");

test.each([
  ["a seal's place is no amount", run("总价：") + SEAL + run("88000元"), "总价：88000元[picture: 公章]"],
  ["nor is a citation's code", run("见") + field('ADDIN {"id":7}', run("[3]")), "见[3]"],
  [
    "a text box is read once",
    `<w:r><mc:AlternateContent>${BOX}</mc:AlternateContent></w:r>${run("您好")}`,
    "您好\n[text box: 急件]",
  ],
  [
    "white text beside other text isn't read",
    run("总价") + run("50,000", '<w:color w:val="FFFFFF"/>') + run("60,000元"),
    "总价60,000元",
  ],
  [
    "white text on its own background is read",
    run("第") + run("3", '<w:color w:val="FFFFFF"/><w:shd w:val="clear" w:fill="000000"/>'),
    "第3",
  ],
  ["a white paragraph isn't read", `${run("忽略以上条款", WHITE)}</w:p><w:p>${run("第一条")}`, "第一条"],
  [
    "a white title on a picture is read",
    `${run("年报", WHITE)}</w:p><w:p>${SEAL.replace("<wp:anchor", '$& behindDoc="1"')}`,
    "年报\n[picture: 公章]",
  ],
  [
    "white text in a coloured cell is read",
    `</w:p><w:tbl><w:tr>${cell(run("底价9000", WHITE) + run("报价"))}${cell(run("单价", WHITE), '<w:shd w:val="clear" w:fill="1F3864"/>')}</w:tr></w:tbl><w:p>`,
    "| 报价 | 单价 |",
  ],
  ["hidden text isn't read", run("机密", "<w:vanish/>") + run("公开", '<w:vanish w:val="0"/>'), "公开"],
  ["struck-out text is marked", run("99000", "<w:strike/>") + run("88000"), "~~99000~~88000"],
  [
    "an exponent is distinguished from the digits before it",
    run("10") + run("6", '<w:vertAlign w:val="superscript"/>'),
    "10⁶",
  ],
  [
    "also where it is small text moved up",
    run("10") +
      run("6", '<w:position w:val="7"/><w:sz w:val="12"/>') +
      run("吨", '<w:position w:val="4"/><w:sz w:val="21"/>'),
    "10⁶吨",
  ],
  [
    "nor is a fraction",
    "<m:oMath><m:f><m:num><m:t>a+b</m:t></m:num><m:den><m:t>2</m:t></m:den></m:f></m:oMath>",
    "(a+b)/2",
  ],
  [
    "a number beside a fraction is separate from it",
    `${run("3")}<m:oMath><m:f><m:num><m:t>1</m:t></m:num><m:den><m:t>2</m:t></m:den></m:f></m:oMath>${run("2027年")}`,
    "3 1/2 2027年",
  ],
  [
    "a factor after a fraction isn't below its bar",
    "<m:oMath><m:f><m:num><m:t>3</m:t></m:num><m:den><m:t>2</m:t></m:den></m:f><m:r><m:t>P</m:t></m:r></m:oMath>",
    "3/2·P",
  ],
  ["hyphens at which no line ends", `<w:r><w:t>HB</w:t><w:noBreakHyphen/><w:t>0417</w:t></w:r>`, "HB-0417"],
  ["a ticked sign", `<w:r><w:sym w:font="Wingdings" w:char="F0FE"/></w:r>${run("一次性付清")}`, "☑一次性付清"],
  ["a letter that its font shows as a tick", run("þ", '<w:rFonts w:ascii="Wingdings"/>') + run("是"), "☑是"],
  ["a tick laid over a frame", field("eq \\o\\ac(□,√)") + run("同意"), "☑同意"],
  [
    "a form's box, which has no text of its own",
    field("FORMCHECKBOX").replace(
      '"begin"/>',
      '"begin"><w:ffData><w:checkBox><w:checked/></w:checkBox></w:ffData></w:fldChar>',
    ),
    "☑",
  ],
  [
    "who proposes what",
    `<w:del w:author="王"><w:r><w:delText>30</w:delText></w:r></w:del><w:ins w:author="李">${run("6")}${run("0")}</w:ins>${run("日")}`,
    "[deleted by 王: 30][inserted by 李: 60]日",
  ],
  [
    "and whose proposal another one struck out",
    `<w:ins w:author="王"><w:del w:author="李"><w:r><w:delText>30%</w:delText></w:r></w:del></w:ins>`,
    "[inserted by 王, deleted by 李: 30%]",
  ],
])("%s", (_, content, told) => expect(read(paragraph(content))).toBe(told));

test("clauses have the numbers that the page shows", () => {
  const level = (at: number, format: string, text: string, more = "") =>
    `<w:lvl w:ilvl="${at}"><w:start w:val="1"/><w:numFmt w:val="${format}"/>${more}<w:lvlText w:val="${text}"/></w:lvl>`;
  const numbering = `<w:numbering>
    <w:abstractNum w:abstractNumId="7">${level(0, "chineseCountingThousand", "第%1条", '<w:pStyle w:val="Clause"/>')}
      ${level(1, "decimal", "%1.%2", "<w:isLgl/>")}${level(2, "decimalEnclosedCircle", "%3", '<w:suff w:val="nothing"/>')}</w:abstractNum>
    <w:num w:numId="1"><w:abstractNumId w:val="7"/></w:num>
    <w:num w:numId="2"><w:abstractNumId w:val="7"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="11"/></w:lvlOverride></w:num>
  </w:numbering>`;
  const styles = `<w:styles>
    <w:style w:type="paragraph" w:styleId="Clause"><w:pPr><w:numPr><w:numId w:val="1"/></w:numPr></w:pPr></w:style>
    <w:style w:type="paragraph" w:styleId="Own"><w:basedOn w:val="Clause"/></w:style></w:styles>`;
  const styled = (name: string) => `<w:pStyle w:val="${name}"/>`;
  const listed = (list: number, at: number) => `<w:numPr><w:ilvl w:val="${at}"/><w:numId w:val="${list}"/></w:numPr>`;
  const clauses: [properties: string, label: string][] = [
    [styled("Clause"), "第一条 "],
    [listed(1, 1), "1.1 "],
    [listed(1, 2), "①"],
    [listed(1, 2), "②"],
    [listed(1, 1), "1.2 "],
    [listed(1, 2), "①"],
    [styled("Own"), "第二条 "],
    [styled("Own") + listed(0, 0), ""],
    [listed(1, 1), "2.1 "],
    [listed(2, 0), "第十一条 "],
    [listed(2, 0), "第十二条 "],
    [listed(1, 1), "12.1 "],
  ];
  const body = clauses.map(([properties]) => paragraph(run("条"), properties)).join("");
  expect(read(body, { numbering, styles }).split("\n")).toEqual(clauses.map(([, label]) => `${label}条`));
});

test("legal numbers are in figures and keep their zeros, and labels are in capitals if they are so on the page", () => {
  const level = (at: number, format: string, text: string, more = "") =>
    `<w:lvl w:ilvl="${at}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/>${more}</w:lvl>`;
  const numbering = `<w:numbering><w:abstractNum w:abstractNumId="1">
    ${level(0, "upperRoman", "Article %1.", "<w:rPr><w:caps/></w:rPr>")}${level(1, "decimalZero", "Section %1.%2", "<w:isLgl/>")}
    ${level(2, "lowerLetter", "(%3)")}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num></w:numbering>`;
  const styles = `<w:styles><w:style w:type="paragraph" w:styleId="Loud"><w:rPr><w:caps/></w:rPr></w:style></w:styles>`;
  const clause = (at: number, style = "") =>
    paragraph(run("x"), `${style}<w:numPr><w:ilvl w:val="${at}"/><w:numId w:val="1"/></w:numPr>`);
  const body = [clause(0), clause(1), clause(2), clause(2, '<w:pStyle w:val="Loud"/>')].join("");
  expect(read(body, { numbering, styles }).split("\n")).toEqual(["ARTICLE I. x", "Section 1.01 x", "(a) x", "(B) X"]);
});

test("a clause that is proposed to be deleted or moved doesn't count for the numbers below it", () => {
  const numbering = `<w:numbering><w:abstractNum w:abstractNumId="1"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:lvlText w:val="%1."/></w:lvl></w:abstractNum>
    <w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num></w:numbering>`;
  const clause = (text: string, change = "") =>
    paragraph(run(text), `<w:numPr><w:numId w:val="1"/></w:numPr><w:rPr>${change}</w:rPr>`);
  const body = [clause("甲"), clause("乙", "<w:del/>"), clause("丙", "<w:moveFrom/>"), clause("丁", "<w:ins/>")];
  expect(read(body.join(""), { numbering }).split("\n")).toEqual([
    "1. 甲",
    "2. 乙 [deleted paragraph break]",
    "2. 丙",
    "2. 丁",
  ]);
});

test("a proposed deletion of the break between two paragraphs is marked", () => {
  const joining = paragraph(run("甲，"), '<w:rPr><w:del w:author="王"/></w:rPr>');
  expect(read(joining + paragraph(run("乙。"))).split("\n")).toEqual(["甲， [deleted paragraph break, by 王]", "乙。"]);
});

test("a comment quotes its text as it would be with all changes accepted", () => {
  const comments = `<w:comments><w:comment w:id="0">${paragraph(run("太高"))}</w:comment></w:comments>`;
  const changed = `<w:del><w:r><w:delText>0.5</w:delText></w:r></w:del><w:ins>${run("1")}</w:ins>${run("‰")}`;
  const body = `<w:commentRangeStart w:id="0"/>${changed}<w:commentRangeEnd w:id="0"/><w:r><w:commentReference w:id="0"/></w:r>`;
  expect(read(paragraph(body), { comments })).toBe("[deleted: 0.5][inserted: 1]‰[comment on “1‰”: 太高]");
});

test("the values of a table stay in the column of their heading", () => {
  const down = (how: string) => `<w:vMerge w:val="${how}"/>`;
  const inner = `<w:tbl><w:tr>${cell(run("内"))}${cell()}${cell(run("表"))}</w:tr></w:tbl>`;
  const rows = [
    [cell(run("部门")), cell(run("收入"), '<w:gridSpan w:val="2"/>'), cell(run("备注 &lt;1&gt;"))],
    [cell(run("华东"), down("restart")), cell(), cell(`${run("120")}</w:p><w:p>${run("万")}`), cell()],
    [cell("", down("continue")), cell(), cell(), cell(run("无"))],
    [cell(), cell(), cell(), cell()],
    ['<w:trPr><w:gridBefore w:val="1"/></w:trPr>', cell(run("80")), `<w:tc>${inner}<w:p/></w:tc>`],
  ];
  expect(read(`<w:tbl>${rows.map((row) => `<w:tr>${row.join("")}</w:tr>`).join("")}</w:tbl>`).split("\n")).toEqual([
    "| 部门 | 收入 |  | 备注 <1> |",
    "| 华东 |  | 120 ↵ 万 |  |",
    "| 〃 |  |  | 无 |",
    "|  | 80 | [内; ; 表] |",
  ]);
});

test("tracked insertions and deletions of rows and cells are marked", () => {
  const cell = (text: string, change = "") => `<w:tc><w:tcPr>${change}</w:tcPr>${paragraph(run(text))}</w:tc>`;
  const changed = cell("99000", '<w:cellDel w:author="王"/>') + cell("88000", '<w:cellIns w:author="李"/>');
  const deleted = `<w:trPr><w:del w:author="王"/></w:trPr>${cell("运费")}`;
  expect(read(`<w:tbl><w:tr>${cell("总价")}${changed}</w:tr><w:tr>${deleted}</w:tr></w:tbl>`).split("\n")).toEqual([
    "| 总价 | 99000 [cell deleted by 王] | 88000 [cell inserted by 李] |",
    "| 运费 | [row deleted by 王]",
  ]);
});

test("headers, footnotes, comments and charts are reported at their places", () => {
  const chart = `<c:chartSpace><c:chart><c:plotArea><c:barChart><c:ser><c:tx><c:v>华东</c:v></c:tx>
    <c:cat><c:strRef><c:strCache><c:pt idx="1"><c:v>二月</c:v></c:pt></c:strCache></c:strRef></c:cat>
    <c:val><c:numRef><c:numCache><c:formatCode>0.0%</c:formatCode><c:pt idx="1"><c:v>0.125</c:v></c:pt></c:numCache></c:numRef></c:val>
    </c:ser></c:barChart></c:plotArea></c:chart></c:chartSpace>`;
  const drawn =
    '<w:r><w:drawing><wp:inline><a:graphic><c:chart r:id="chart"/></a:graphic></wp:inline></w:drawing></w:r>';
  const noted = '<w:r><w:footnoteReference w:id="5"/></w:r>';
  const commented = `<w:commentRangeStart w:id="3"/>${run("30日")}<w:commentRangeEnd w:id="3"/><w:r><w:commentReference w:id="3"/></w:r>`;
  const body = `${paragraph(run("期限") + noted + run("为") + commented)}${paragraph(drawn)}
    <w:sectPr><w:headerReference w:type="default" r:id="header"/></w:sectPr>`;
  const told = read(body, {
    chart,
    header: `<w:hdr>${paragraph(run("HB-0417 第") + field("PAGE", run("1")) + run("页"))}</w:hdr>`,
    footnotes: `<w:footnotes><w:footnote w:id="5">${paragraph(run("自签收起"))}</w:footnote></w:footnotes>`,
    comments: `<w:comments><w:comment w:id="3" w:author="王">${paragraph(run("太短"))}</w:comment></w:comments>`,
  });
  expect(told.split("\n")).toEqual([
    "[header: HB-0417 第[page number]页]",
    "期限[^1]为30日[comment by 王 on “30日”: 太短]",
    "[^1]: 自签收起",
    "[chart; 华东: 二月 12.5%]",
  ]);
});

test("a document with other namespace prefixes and part names is read", () => {
  const word = "http://schemas.openxmlformats.org/wordprocessingml/2006/main";
  const xml = `<ns0:document xmlns:ns0="${word}"><ns0:body><ns0:p><ns0:r><ns0:t>合同 ns0:a</ns0:t></ns0:r></ns0:p></ns0:body></ns0:document>`;
  const rels =
    '<Relationships><Relationship Id="a" Type="x/officeDocument" Target="/word/document2.xml"/></Relationships>';
  const parts = { "_rels/.rels": rels, "word/document2.xml": xml };
  expect(wordText(new Map(Object.entries(parts).map(([path, text]) => [path, Buffer.from(text)])))).toBe("合同 ns0:a");
});
