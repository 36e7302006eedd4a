import { expect, test } from "vitest";
import { agentOn } from "../../../pptx-runtime/mcp/testing/test-server.ts";
import { SLIDE_STYLES } from "../../../shared/slide-styles/index.ts";
import { stylePack } from "./style-pack.ts";

const titled = (role: string, text: string, cell?: number, ...blocks: object[]) => ({
  title: text,
  role,
  cell,
  blocks: [{ kind: "text", role: "title", text }, ...blocks],
});
const cards = ["选址", "筹备", "开业"].map((title, at) => ({
  title,
  body: `第 ${at + 1} 月：比较三处铺面，看客流和租金`,
}));
const kpi = {
  kind: "kpi",
  items: [
    { label: "季度收入", value: "4,820 万", note: "目标 4,600 万" },
    { label: "续约率", value: "86%" },
  ],
};
const chart = {
  kind: "chart",
  chartKind: "bar",
  categories: ["华东", "华南", "华北"],
  series: [{ name: "利润", values: [420, 218, -60] }],
  caption: "万元",
};
const TRANSLATIONS: Readonly<Record<string, string>> = {
  选址: "Choose a site",
  筹备: "Preparations",
  开业: "Grand opening",
  "第 ": "Compare three shops by their visitors and their rent before the board decides",
};
/** The indexes of these pages in the plan. */
const CARD_PAGES = [5, 6, 7];
interface TextState {
  readonly id: string;
  readonly paragraphs?: readonly { readonly runs: readonly { readonly text: string }[] }[];
}
const PAGES = [
  titled("cover", "三号产线自动化改造项目复盘", undefined, {
    kind: "text",
    role: "subtitle",
    text: "晚了六周，学到三件事",
  }),
  titled("toc", "目录", undefined, { kind: "bullets", numbered: true, items: ["背景", "成效", "计划"] }),
  titled("section", "成效"),
  titled("content", "Revenue and renewals beat their targets", undefined, kpi, {
    kind: "text",
    role: "note",
    text: "Source: finance",
  }),
  titled("content", "华南半年翻倍", 6, chart, { kind: "bullets", items: ["新网点：五月开业", "老客户：续约率 91%"] }),
  titled("content", "三个理由", 4, { kind: "cards", items: cards }),
  titled("content", "分三步走", 7, { kind: "cards", items: cards }, { kind: "callout", text: "今天就要决定" }),
  titled("content", "三个节点", 8, { kind: "cards", items: cards }),
  titled("content", "各区的目标", undefined, {
    kind: "table",
    headers: ["", "目标"],
    rows: [
      ["华东", "1,350"],
      ["华南", "1,100"],
    ],
  }),
  titled("closing", "请批准两项授权", undefined, { kind: "bullets", items: ["年度框架协议", "选址预算 120 万"] }),
];

test.each(SLIDE_STYLES)(
  "a deck in the style $id has everything that was planned, and passes the audit, also once it is translated",
  async (style) => {
    const { template, composition } = await stylePack(style);
    const { agent, snapshot, texts } = await agentOn(template);
    const { json } = await agent.call("compose_deck", {
      ...composition,
      pages: PAGES.map(({ title: _, ...page }) => page),
    });
    expect(json).toMatchObject({ status: "composed", pagePlanCells: { 4: 5, 9: 9 } });
    expect(json.droppedBlocks).toBeUndefined();
    const bare = (text: string) => text.replace(/[\s|]/g, "");
    const said = snapshot().slides.map((_, page) => bare(texts(page).join("")));
    expect(said).toEqual(PAGES.map(({ title }) => expect.stringContaining(bare(title))));
    // The number is the one in the table of contents.
    expect(said[2]).toContain("02");
    const audits = () => Promise.all(PAGES.map((_, slideIndex) => agent.call("check_layout", { slideIndex })));
    const passed = PAGES.map(() => expect.stringContaining("passed"));
    expect((await audits()).map(({ text }) => text)).toEqual(passed);
    for (const slideIndex of CARD_PAGES) {
      const { elements } = (await agent.call("read_slide", { slideIndex, detail: "state" })).json;
      const replacements = elements.flatMap(({ id, paragraphs = [] }: TextState) => {
        const lines = paragraphs.map(({ runs }) => runs.map(({ text }) => text).join(""));
        const translated = lines.map((line) => TRANSLATIONS[line.slice(0, 2)] ?? line);
        return translated.join() === lines.join() ? [] : { elementId: id, replace: translated.join("\n") };
      });
      expect(replacements.length).toBeGreaterThanOrEqual(cards.length);
      await agent.call("batch_replace_text", { slideIndex, mode: "full_text", replacements });
    }
    expect((await audits()).map(({ text }) => text)).toEqual(passed);
  },
);
