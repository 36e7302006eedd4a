import { readFileSync } from "node:fs";
import { basename, join } from "node:path";
import { expect, test } from "vitest";
import {
  citationsPathOf,
  parseReportCitations,
  parseReportProvenance,
  provenancePathOf,
  sourceDigest,
  verifiedHighlights,
} from "../../shared/reports/index.ts";
import { answered, type Call, threadWithModel } from "../testing/rig.ts";

const read = (path: string) => readFileSync(path, "utf8");

test("a rewrite replaces exactly the selected bytes of the revision it was made on, and marks them", async () => {
  const { client, projectPath, run } = await threadWithModel();
  const report = join(projectPath, "output", "报告.md");
  const source = "# 标题\r\n\r\n同样😀，同样。\r\n";
  await run(["write_file", { path: report, content: `\uFEFF${source}` }], ["send_file_to_user", { paths: [report] }]);
  const first = parseReportProvenance(read(provenancePathOf(report)));
  expect(first?.contentSha256).toBe(sourceDigest(source));

  const rewrite = (more: object): Call => [
    "rewrite_report_selection",
    { report_path: report, start_byte: 25, end_byte: 31, source_sha256: sourceDigest(source), ...more },
  ];
  const markdown = "有两点：\n\n- 甲\n续\n\n## 乙\n丙";
  const outputs = await run(
    rewrite({}),
    rewrite({ start_byte: 26, markdown }),
    rewrite({ markdown }),
    rewrite({ markdown }),
  );
  expect(outputs).toEqual(
    ['同样😀，","passage":"同样"', "no passage", "Rewritten", "has changed"].map((part) =>
      expect.stringContaining(part),
    ),
  );

  const rewritten = "# 标题\r\n\r\n同样😀，有两点：\r\n\r\n- 甲\r\n续\r\n\r\n## 乙\r\n丙。\r\n";
  expect(read(report)).toBe(`\uFEFF${rewritten}`);
  await run(["send_file_to_user", { paths: [report] }]);
  const second = parseReportProvenance(read(provenancePathOf(report)));
  expect(second?.documentId).toBe(first?.documentId);
  const marked = second && verifiedHighlights(rewritten, second);
  expect(
    marked?.map(({ unitType, startByte, endByte }) => [
      unitType,
      Buffer.from(rewritten).toString("utf8", startByte, endByte).trim(),
    ]),
  ).toEqual([
    ["paragraph", "有两点："],
    ["list_item", "- 甲\r\n续"],
    ["heading", "## 乙"],
    ["paragraph", "丙"],
  ]);
  const { entries } = await client.call("listFiles", { query: { path: join(projectPath, "output") } });
  expect(entries.map(({ name }) => name)).toEqual(["报告.md"]);
});

test("sources are assigned to their links, and the model has to correct an invalid graph", async () => {
  const { client, id, projectPath, run } = await threadWithModel();
  const path = join(projectPath, "output", "a.md");
  const sources = [1, 2, 3].map((number) => ({ number, url: `https://x.example/(${number})`, title: "题" }));
  const inference = {
    id: 1,
    conclusion: "<script>",
    inference: "",
    nodes: [{ id: "a", type: "conclusion_node", label: "" }],
  };
  const outputs = await run(
    [
      "write_file",
      {
        path,
        content: `${[2, 1, 2].map((n) => `[[${n}]](https://x.example/(${n}))`).join()}，[会涨](#inference:1)，[会跌](#inference:2)，[[4]](../input/表.xlsx)`,
      },
    ],
    ["annotate_report", { path, sources, inferences: [{ ...inference, edges: [{ source: "a", target: "b" }] }] }],
    ["annotate_report", { path, sources, inferences: [{ ...inference, edges: [] }] }],
    ["write_file", { path: "output/数据.csv", content: "1" }],
    ["send_file_to_user", { paths: ["output/数据.csv", path] }],
  );
  expect(outputs.slice(1, 3)).toEqual([
    expect.stringContaining("invalid_edge"),
    expect.stringMatching(
      /not hold \[\[3\]\].* nothing that you gave: \[\[4\]\]\(\.\.\/input\/表\.xlsx\), #inference:2\./,
    ),
  ]);
  const delivered = (await answered(client, id))?.extra?.sendFileReady?.events[0]?.paths;
  expect(delivered?.map((one) => basename(one))).toEqual(["a.md", "数据.csv"]);
  const anchors = parseReportCitations(read(citationsPathOf(path)))?.citation_anchors;
  expect(anchors?.map(({ id, occurrence }) => `${id}.${occurrence}`)).toEqual(["2.0", "1.0", "2.1"]);
  expect(read(join(projectPath, "output", "a_infer", "inference_1.html"))).not.toContain("<script>");
});
