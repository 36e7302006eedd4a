/** A research report that the scripted model delivers, and a sound file. */
import { dirname } from "node:path";
import type { JsonObject } from "../../ai-core/index.ts";
import type { ScriptedCall } from "../../ai-core/testing/index.ts";
import { type Chat, shownPath } from "../driver/index.ts";

const PATH = "output/储能市场研究.md";

export const REPORT = `# 国内储能市场研究

## 一、市场规模

去年新增装机 **43.7 GW**，同比增长 103%[[1]](https://energy.example/report)，其中独立储能过半。

电芯价格全年下降 44%[[2]](https://prices.example/cells)。综合来看，[工商业储能将在两年内普遍盈利](#inference:1)，值得提前布局。

| 年份 | 新增装机（GW） | 同比 |
| --- | --- | --- |
| 前年 | 21.5 | 194% |
| 去年 | 43.7 | 103% |

![装机走势](charts/trend.svg) ![](charts/gone.png)

## 二、产业链

\`\`\`mermaid
flowchart LR
  电芯 --> 系统集成 --> 电站运营
\`\`\`

### 主要风险

- 峰谷价差收窄
- 低价竞争带来的安全隐患

## 三、建议

先在华东试点，见[市场规模](#一市场规模)。
`;

const CHART = `<svg xmlns="http://www.w3.org/2000/svg" width="240" height="90"><path d="M10 80 120 55 230 10" fill="none" stroke="#1476ff" stroke-width="3"/></svg>`;

const EVIDENCE: JsonObject = {
  sources: [
    {
      number: 1,
      url: "https://energy.example/report",
      title: "新型储能发展年度报告",
      source: "能源研究会",
      snippet: "全年新增投运 43.7 GW，同比增长 103%。",
    },
    { number: 2, url: "https://prices.example/cells", title: "储能电芯价格月报" },
  ],
  inferences: [
    {
      id: 1,
      conclusion: "工商业储能将在两年内普遍盈利",
      inference: "装机翻倍带来规模效应，电芯降价使回收期缩短到六年以内。",
      nodes: [
        { id: "a", type: "citation_node", label: "装机翻倍", number: 1 },
        { id: "b", type: "citation_node", label: "电芯降价", number: 2 },
        { id: "c", type: "intermediate_node", label: "规模效应与电芯降价使系统成本持续下降" },
        { id: "d", type: "programmer_node", label: "回收期 = 0.9 ÷ 0.16 ≈ 5.6 年" },
        { id: "e", type: "conclusion_node", label: "两年内普遍盈利" },
      ],
      edges: [
        { source: "a", target: "c", label: "支持" },
        { source: "b", target: "c", label: "支持" },
        { source: "c", target: "d", label: "代入" },
        { source: "d", target: "e", label: "推出" },
        { source: "b", target: "e", label: "佐证" },
      ],
    },
  ],
};

/** Has the agent deliver the report, and opens it in the panel. */
export async function deliverReport(chat: Chat): Promise<{ path: string; folder: string }> {
  const toolCalls: ScriptedCall[] = [
    { name: "write_file", input: { path: PATH, content: REPORT } },
    { name: "write_file", input: { path: "output/charts/trend.svg", content: CHART } },
    { name: "annotate_report", input: { path: PATH, ...EVIDENCE } },
    { name: "send_file_to_user", input: { paths: [PATH] } },
  ];
  await chat.ask("研究一下储能市场", { toolCalls }, { text: "报告写好了。" });
  const path = await shownPath(chat.page, "储能市场研究");
  return { path, folder: dirname(path) };
}

/** Selects text in the report, from the beginning of `first` to the end of `last`. */
export async function selectInReport({ page }: Chat, first: string, last: string): Promise<void> {
  await page.getByRole("article", { name: "储能市场研究.md" }).evaluate(
    (report, [from = "", to = ""]) => {
      const walker = document.createTreeWalker(report, NodeFilter.SHOW_TEXT);
      const texts: Node[] = [];
      while (walker.nextNode()) texts.push(walker.currentNode);
      const [start, end] = [from, to].map((words) => texts.find((text) => text.textContent?.includes(words)));
      if (!start?.textContent || !end?.textContent) throw new Error("The report doesn't say that");
      start.parentElement?.scrollIntoView({ block: "nearest" });
      getSelection()?.setBaseAndExtent(
        start,
        start.textContent.indexOf(from),
        end,
        end.textContent.indexOf(to) + to.length,
      );
    },
    [first, last],
  );
}

export const LYRICS = "[00:00.00]清晨的风吹过窗台\n[00:20.00]新的一天已经到来\n[00:40.00]我们一起走向未来";

/** A sound file with a minute of silence. */
export function silentWav(): Buffer {
  const samples = Buffer.alloc(60 * 8000, 128);
  const head = Buffer.from(
    "524946460000000057415645666d74201000000001000100401f0000401f0000010008006461746100000000",
    "hex",
  );
  head.writeUInt32LE(36 + samples.length, 4);
  head.writeUInt32LE(samples.length, 40);
  return Buffer.concat([head, samples]);
}
