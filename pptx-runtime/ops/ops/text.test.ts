import { describe, expect, it } from "vitest";
import { isShapeElement, materializeSlide, openPptx, paragraphsOf, savePptx } from "../../file/index.ts";
import { buildDeck, shapeXml } from "../../testing/index.ts";
import { apply, EL, element, on, openSampleDeck, refusalOf, savedXml } from "../testing/sample-deck.ts";

const run = (properties: string, text = "a") => `<a:r>${properties || "<a:rPr/>"}<a:t>${text}</a:t></a:r>`;
const paragraph = (content: string) => `<a:p>${content}</a:p>`;
const setText = (...paragraphs: object[]) => on("e_2", "setText", { paragraphs });
const editRun = (edit: object) => setText({ runs: [{ text: "a", ...edit }] });
const deckWith = (paragraphs: string) => openPptx(buildDeck({ slides: [shapeXml({ paragraphs }), ""] }));

async function xmlAfter(paragraphs: string, ...ops: object[]): Promise<string> {
  const opened = await deckWith(paragraphs);
  for (const op of ops) apply(opened, op);
  return savedXml(opened, "e_2");
}

describe("setText", () => {
  const yahei = '<a:rPr><a:latin typeface="Microsoft YaHei"/><a:ea typeface="+mn-ea"/></a:rPr>';
  const accent = '<a:rPr><a:solidFill><a:schemeClr val="accent1"/></a:solidFill></a:rPr>';

  it.each([
    [yahei, { fontFamily: "微软雅黑" }, '<a:latin typeface="Microsoft YaHei"/><a:ea typeface="+mn-ea"/></a:rPr>'],
    [yahei, { fontFamily: "Arial" }, '<a:latin typeface="Arial"/><a:ea typeface="+mn-ea"/><a:cs typeface="Arial"/>'],
    [yahei, { eaFont: "宋体" }, '<a:latin typeface="Microsoft YaHei"/><a:ea typeface="宋体"/></a:rPr>'],
    [yahei, { eaFont: null, bold: null }, '<a:latin typeface="Microsoft YaHei"/></a:rPr>'],
    ['<a:rPr baseline="30000"/>', { baseline: 25 }, 'baseline="30000"'],
    ['<a:rPr baseline="30000"/>', { baseline: -25 }, 'baseline="-25000"'],
    [accent, { text: "b" }, 'schemeClr val="accent1"'],
    [accent, { color: "010203" }, 'srgbClr val="010203"'],
    ["", { fontSize: 31 }, 'sz="3100"'],
    ["", { link: { kind: "slide", slideIndex: 1 } }, "ppaction://hlinksldjump"],
  ])("merges onto %s the edit %j", async (properties, edit, written) => {
    expect(await xmlAfter(paragraph(run(properties)), editRun(edit))).toContain(written);
  });

  it("drops the relationship of a link that it removes", async () => {
    const opened = await deckWith(paragraph(run("")));
    apply(opened, editRun({ link: { kind: "url", url: "https://example.com/" } }));
    expect(opened.archive.readRels("ppt/slides/slide1.xml").size).toBe(2);
    apply(opened, editRun({ link: null }));
    expect(opened.archive.readRels("ppt/slides/slide1.xml").size).toBe(1);
    expect(await savedXml(opened, "e_2")).not.toContain("hlinkClick");
  });

  it("writes alignment, level and format of each paragraph when the runs stay in place", async () => {
    const hanging = paragraph(`<a:pPr marL="100" indent="-100"/>${run("")}`);
    const runs = [{ text: "a" }];
    const xml = await xmlAfter(
      hanging + paragraph(run("")).repeat(3),
      setText({ runs, level: 1 }, { runs, level: 2 }, { runs, align: "right" }, { runs, lineSpacingPct: 150 }),
    );
    expect(
      xml.match(/<a:pPr[^>]*>/g)?.map((tag) =>
        tag
          .match(/\w+="[^"]*"/g)
          ?.sort()
          .join(" "),
      ),
    ).toEqual(['indent="-100" lvl="1" marL="200"', 'lvl="2"', 'algn="r"', undefined]);
    expect(xml).toContain('<a:spcPct val="150000"/>');
  });

  it("keeps the empty lines around a text, and bullets, levels and typed indents on its lines", async () => {
    const levelled = (level: number, text: string) => paragraph(`<a:pPr lvl="${level}"/>${run("", text)}`);
    const list = levelled(1, "  one") + levelled(2, "two") + levelled(2, "three");
    const text = paragraph('<a:endParaRPr lang="de"/>') + list;
    const lines = ["eins", "zwei", "drei"].map((line) => ({ runs: [{ text: line }] }));
    expect(paragraphsOf(await xmlAfter(text, setText(...lines)))).toEqual([
      paragraph('<a:endParaRPr lang="de"/>'),
      levelled(1, "  eins"),
      levelled(2, "zwei"),
      levelled(2, "drei"),
    ]);
  });

  it.each([
    ["of the line above, if no levels are named", 3, [undefined], [1]],
    ["of the level that it names", 3, [0], [0]],
    ["of a main point, if only its sub-point names a level", 3, [undefined, 1], [0, 1]],
    ["of a main point, also in place of a sub-point", 1, [undefined, 1], [0, 1]],
  ])("gives a new line the looks %s", async (_, kept, named, levels) => {
    const sized = (level: number, text: string) =>
      paragraph(`<a:pPr lvl="${level}"/>${run(`<a:rPr sz="${level ? 1200 : 2000}"/>`, text)}`);
    const old = [sized(0, "one"), sized(1, "two"), sized(1, "three")];
    const lines = ["one", "two", "three"].slice(0, kept).map((text) => ({ runs: [{ text }] }));
    const added = named.map((level) => ({ runs: [{ text: "new" }], level }));
    expect(paragraphsOf(await xmlAfter(old.join(""), setText(...lines, ...added)))).toEqual([
      ...old.slice(0, kept),
      ...levels.map((level) => sized(level, "new")),
    ]);
  });

  it("leaves lines alone that are sent again as they are", async () => {
    const led = (lead: string, text: string) => paragraph(run(accent, lead) + run("", text));
    const [first, second] = [
      led("（一）产业链条较短。", "农产品以初加工为主。"),
      led("（二）人才不足。", "青年多外出。"),
    ];
    const sent = setText({ runs: [{ text: "（二）人才不足。青年多外出。" }] });
    expect(paragraphsOf(await xmlAfter(first + second, sent))).toEqual([second]);
  });

  it("the coloured beginning of a text keeps its colour and punctuation when the rest changes", async () => {
    const led = (text: string) => paragraph(run(accent, "（一）产业链条较短。") + run("", text));
    const sent = setText({ runs: [{ text: "（一）产业链条较短。加工率仅为 18%。" }] });
    expect(paragraphsOf(await xmlAfter(led("农产品以初加工为主。"), sent))).toEqual([led("加工率仅为 18%。")]);
  });

  it("paragraphs that change places keep their formats", async () => {
    const source = paragraph(`<a:pPr algn="r"/>${run("", "first")}`) + paragraph(run("", "second"));
    const swapped = setText({ srcPara: 1, runs: [{ text: "second" }] }, { srcPara: 0, runs: [{ text: "first" }] });
    expect(await xmlAfter(source, swapped)).toMatch(/second.*algn="r".*first/);
  });

  it("unchanged runs keep their XML while others are added and removed", async () => {
    const tabs = "<a:pPr><a:tabLst/></a:pPr>";
    const field = '<a:fld id="{1}" type="slidenum"><a:rPr lang="de"/><a:t>1</a:t></a:fld>';
    const emptyLine = paragraph('<a:endParaRPr lang="de" sz="900"/>');
    const xml = await xmlAfter(
      paragraph(`${tabs}${run(accent)}<x:unknown/>${field}`) + paragraph(run("", "dropped")) + emptyLine,
      setText(
        { runs: [{ text: "a" }] },
        {
          srcPara: 0,
          runs: [
            { text: "1", srcRun: 1 },
            { text: "new", srcRun: 0 },
          ],
        },
        { srcPara: 2, runs: [{ text: "" }] },
        { srcPara: 2, runs: [{ text: "typed" }] },
        { runs: [{ text: "last" }] },
      ),
    );
    expect(paragraphsOf(xml)).toEqual([
      paragraph(`${tabs}${run(accent)}<x:unknown/>`),
      paragraph(tabs + field + run(accent, "new")),
      emptyLine,
      emptyLine.replace("<a:end", `${run('<a:rPr lang="de" sz="900"/>', "typed")}<a:end`),
      emptyLine.replace("<a:end", `${run('<a:rPr lang="de" sz="900"/>', "last")}<a:end`),
    ]);
  });

  it("text that replaces a line break gets all of its formats", async () => {
    const properties = `<a:rPr lang="de" sz="4400" b="1">${accent.replace(/<a:rPr>|<\/a:rPr>/g, "")}</a:rPr>`;
    const title = paragraph(`<a:br>${properties}</a:br>${run("", "Sales")}`);
    const typed = setText({ runs: [{ text: "Costs", srcRun: 0 }] });
    expect(paragraphsOf(await xmlAfter(title, typed))).toEqual([paragraph(run(properties, "Costs"))]);
  });

  it("takes the underline off a link", async () => {
    const opened = await deckWith(paragraph(run("")));
    apply(opened, editRun({ link: { kind: "url", url: "https://example.com/" } }));
    expect(await savedXml(opened, "e_2")).not.toContain(' u="');
    materializeSlide(opened, 0);
    apply(opened, editRun({ underline: false }));
    expect(await savedXml(opened, "e_2")).toContain('u="none"');
  });

  it("keeps the theme colour of a run that an earlier edit split into lines", async () => {
    const xml = await xmlAfter(paragraph(run(accent)), editRun({ text: "a\nb" }), editRun({ text: "a\nb\nc" }));
    expect(xml.match(/accent1|<a:br\/>/g)).toEqual(["accent1", "<a:br/>", "accent1", "<a:br/>", "accent1"]);
  });

  it("empties the text for an empty list", async () => {
    expect(await xmlAfter(paragraph(run("", "old")), setText())).not.toContain("old");
  });

  it("centres new text in a shape, and edits a group's child", async () => {
    const opened = await openSampleDeck();
    const paragraphs = [{ runs: [{ text: "New" }], level: 1 }];
    const [, child] = apply(
      opened,
      on(EL.shape, "setText", { paragraphs }),
      on(EL.child, "setText", { paragraphs, group: EL.group }),
    );
    expect(await savedXml(opened, EL.shape)).toMatch(/anchor="ctr".*algn="ctr".*New/);
    expect(child).toMatchObject({ before: "Child", after: { levelDirty: false } });
    expect(await savedXml(opened, EL.group)).toMatch(/lvl="1".*New/);
  });
});

it.each([
  ["text typed into an empty placeholder", "<a:p/>", editRun({})],
  ["a new link", paragraph(run("")), editRun({ link: { kind: "url", url: "https://example.com/" } })],
  ["a new level", paragraph(run("")), setText({ runs: [{ text: "a" }], level: 1 })],
  ["an indented paragraph", paragraph(run("")), on("e_2", "setParagraphFormat", { format: { indentDelta: 1 } })],
  ["a list without its bullets", paragraph(run("")), on("e_2", "setParagraphFormat", { format: { bullet: "none" } })],
  ["an East Asian font", paragraph(run("", "中")), on("e_2", "setFont", { font: { eaFont: "宋体" } })],
])("shows %s as the saved file will, and keeps the element's id", async (_, paragraphs, op) => {
  const textStyles = `<p:txStyles><p:bodyStyle><a:lvl1pPr><a:buSzPct val="60000"/></a:lvl1pPr></p:bodyStyle></p:txStyles>`;
  const slides = [shapeXml({ placeholder: 'type="body" idx="1"', paragraphs })];
  const opened = await openPptx(buildDeck({ slides, masters: [{ textStyles }] }));
  const { id } = element(opened, "e_2");
  apply(opened, op);
  const saved = element(await openPptx(await savePptx(opened)), "e_2");
  expect(element(opened, id)).toHaveProperty("text", isShapeElement(saved) && saved.text);
});

it.each([
  [on(EL.connector, "setText", { paragraphs: [] }), "is a connector, which cannot hold text."],
  [on(EL.childPicture, "setText", { paragraphs: [], group: EL.group }), "no text child"],
  [setText({ runs: [], align: "middle" }), 'op "setText": paragraphs[0].align is not valid'],
  [on(EL.picture, "setFont", { font: { bold: true } }), "has no editable text to format."],
  [on(EL.shape, "setParagraphFormat", { format: { align: "left" } }), "has no paragraphs to format."],
  [
    on(EL.group, "setFont", { font: { bold: true } }),
    `element "${EL.group}" has no editable text to format: it is a group`,
  ],
])("refuses %j", async (op, message) => {
  expect(refusalOf(await openSampleDeck(), op)).toContain(message);
});
