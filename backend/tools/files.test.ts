import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { writeZipSync } from "../../ooxml/index.ts";
import { reportDeck } from "../../pptx-runtime/mcp/testing/decks.ts";
import { TINY_PNG } from "../../pptx-runtime/testing/index.ts";
import { MIB } from "../../shared/index.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { answered, type Call, threadWithModel } from "../testing/rig.ts";

const read = (path: string, offset = 0): Call => ["read_file", { path, offset }];

test("attachments of every kind reach the model, which delivers a report", async () => {
  const { client, model, id, projectPath, begin, outputs } = await threadWithModel();
  const docx = writeZipSync([{ path: "word/document.xml", bytes: Buffer.from("<w:p><w:t>合同条款</w:t></w:p>") }]);
  const xlsx = smallWorkbook([{ rows: '<row r="1"><c r="A1"><v>1</v></c><c r="C1"><v>3</v></c></row>' }]);
  const files: [name: string, content: string | Uint8Array, storedAs: string, told: string][] = [
    ["纪要.txt", Buffer.from("d6d0cec4", "hex"), "纪要.txt", "中文"],
    ["纪要.txt", Buffer.from("fffe87652d4e", "hex"), "纪要 (1).txt", "文中"],
    ["../a.docx", docx, "a.docx", "合同条款"],
    ["a.pptx", reportDeck(), "a.pptx", "Three pillars"],
    ["a.xlsx", xlsx, "a.xlsx", "1 |  | 3"],
    ["a.doc", Buffer.from("d0cf11e0", "hex"), "a.doc", "saved as .docx"],
    ["a.rtf", Buffer.from("{\\rtf1 a}"), "a.rtf", "saved as .docx"],
    ["a.eml", Buffer.from("Subject: a"), "a.eml", "Ask for its text"],
    ["a.bin", Buffer.from("504b030400", "hex"), "a.bin", "is no text"],
    ["misnamed.jpg", TINY_PNG, "misnamed.jpg", "The picture"],
  ];
  const attachments = await Promise.all(files.map(([name, content]) => client.upload(name, content)));
  const { seen } = await client.watch(id);
  await begin(
    [
      ...files.map(([, , name]) => read(`input/${name}`)),
      ["write_file", { path: "output/季度/报告.md", content: "# 报告" }],
      ["send_file_to_user", { paths: ["output/季度/报告.md"] }],
    ],
    { attachments, content: "" },
  );

  expect((await outputs()).slice(0, files.length)).toEqual(files.map(([, , , told]) => expect.stringContaining(told)));
  expect(model.requests[0]?.userTexts[0]).toContain("input/纪要 (1).txt");
  expect(model.requests.map(({ images }) => images.map(({ mime }) => mime).join())).toEqual([
    "image/png",
    "image/png,image/png",
  ]);
  const [asked, reply] = await client.history(id);
  expect(asked?.contentBlocks).toMatchObject(attachments.map(({ type, url }) => ({ type, url })));
  expect(reply?.extra?.sendFileReady?.events).toMatchObject([
    { paths: [join(projectPath, "output", "季度", "报告.md")] },
  ]);
  await expect.poll(seen).toEqual([asked, reply]);
  expect((await client.call("getThread", { params: { id } })).title).toBe("纪要.txt");
});

test("new files in the output folder are delivered even if the agent doesn't send them", async () => {
  const { client, id, projectPath, run } = await threadWithModel();
  const write = (path: string) => ["write_file", { path, content: "一" }] as const;
  const delivered = async () => (await answered(client, id))?.extra?.sendFileReady?.events.map(({ paths }) => paths);
  await run(write("output/名单.csv"), write("output/草稿/一.md"), write("input/二.md"));
  expect(await delivered()).toEqual([[join(projectPath, "output", "名单.csv")]]);
  await run(write("output/三.md"), write("output/四.md"), ["send_file_to_user", { paths: ["output/四.md"] }]);
  expect(await delivered()).toEqual([[join(projectPath, "output", "四.md")]]);
  await run(["edit_file", { path: "output/三.md", old_text: "一", new_text: "二" }]);
  expect(await delivered()).toEqual([[join(projectPath, "output", "三.md")]]);
  await run(
    ["send_file_to_user", { paths: ["output/四.md"] }],
    write("output/五.md"),
    write("output/周报/SKILL.md"),
    write("output/周报/例子.md"),
  );
  expect(await delivered()).toEqual([
    [join(projectPath, "output", "四.md")],
    [join(projectPath, "output", "五.md"), join(projectPath, "output", "周报", "SKILL.md")],
  ]);
});

test("files that were written before a turn failed are delivered once", async () => {
  const { client, model, id, projectPath, run } = await threadWithModel();
  model.script(
    { toolCalls: [{ name: "write_file", input: { path: "output/周报.md", content: "一" } }] },
    { status: 400 },
  );
  await client.send(id, "写周报");
  const failed = await answered(client, id);
  expect(failed?.extra).toMatchObject({
    errorFallback: { error_code: "MODEL_REJECTED" },
    sendFileReady: { events: [{ paths: [join(projectPath, "output", "周报.md")] }] },
  });
  await run();
  expect((await answered(client, id))?.extra?.sendFileReady).toBeUndefined();
});

test("a model that refuses pictures is asked again without them", async () => {
  const { client, model, id } = await threadWithModel();
  model.fallback = ({ images }) =>
    images.length > 0 ? { status: 400, error: "No image input" } : { text: "我看不到图片。" };
  await client.send(id, "这是什么？", { attachments: [await client.upload("a.png", TINY_PNG)] });
  expect((await answered(client, id))?.content).toBe("我看不到图片。");
  expect(model.requests[1]?.userTexts[0]).toContain("cannot be shown");
});

test("a model gets the smaller version of a photo, unless the photo was changed", async () => {
  const { client, model, id, projectPath, run } = await threadWithModel();
  const file = new File([TINY_PNG, Buffer.alloc(6 * MIB)], "现场.png");
  const view = new File([Buffer.from("ffd8ffe0", "hex")], "view.jpg");
  const photo = await client.call("upload", { body: { file, view } });
  model.script({ text: "好" });
  await client.send(id, "这是哪里？", { attachments: [photo] });
  await answered(client, id);
  const shown = () => model.requests.at(-1)?.images.map(({ mime }) => mime);
  expect(shown()).toEqual(["image/jpeg"]);
  writeFileSync(join(projectPath, "input", "现场.png"), TINY_PNG);
  await run(read("input/现场.png"));
  expect(shown()?.at(-1)).toBe("image/png");
});

test("a long text is read in pieces that don't divide characters", async () => {
  const { projectPath, run } = await threadWithModel();
  writeFileSync(join(projectPath, "long"), `${"a".repeat(23_999)}😀end`);
  expect(await run(read("long"), read("long", 24_001), ["read_file", {}])).toEqual([
    expect.stringMatching(/a😀\n.*offset 24001\)$/),
    "end",
    expect.stringContaining("Invalid input"),
  ]);
});

test("a long text is divided at line ends, or at least not within a number, and a changed file is read again", async () => {
  const { projectPath, run } = await threadWithModel();
  const rows = Array.from({ length: 4000 }, (_, at) => `${at},706.25`).join("\n");
  writeFileSync(join(projectPath, "rows.csv"), rows);
  writeFileSync(join(projectPath, "one-line.txt"), "706.25 ".repeat(4000));
  const [piece = "", oneLine] = await run(read("rows.csv"), read("one-line.txt"));
  expect(oneLine).toMatch(/ 706\.25 \n\(/);
  const next = Number(/offset (\d+)/.exec(piece)?.[1]);
  expect(piece).toMatch(/\n\d+,706\.25\n\(/);
  expect(rows[next - 1]).toBe("\n");
  writeFileSync(join(projectPath, "rows.csv"), rows.replaceAll("706.25", "31.5"));
  expect(await run(read("rows.csv", next))).toEqual([expect.stringContaining(",31.5")]);
});

test("two contracts of sixty pages can be read completely in one turn", async () => {
  const { projectPath, runInSteps } = await threadWithModel();
  const clauses = Array.from({ length: 2300 }, (_, at) => `${at}. 任何一方应在收到通知之日起支付26,182,998.30元。`);
  const contract = clauses.join("\n").slice(0, 72_000);
  for (const name of ["甲", "乙"]) writeFileSync(join(projectPath, name), contract);
  const pieces = await runInSteps(["甲", "乙"].flatMap((name) => [0, 24_000, 48_000].map((at) => read(name, at))));
  expect(pieces.map(({ length }) => length > 23_000)).toEqual(pieces.map(() => true));
  expect(pieces).toHaveLength(6);
});

test("reading a missing file needs no permission, and the model is told similar names that it may read", async () => {
  const { projectPath, run } = await threadWithModel();
  writeFileSync(join(projectPath, "2026年 采购合同(终稿).txt"), "一");
  const outside = join(projectPath, "..", "采购合同终稿.txt");
  expect(await run(read(outside), read("2026年采购合同（终稿）.txt"))).toEqual([
    expect.stringMatching(/does not exist, but there is 2026年 采购合同\(终稿\)\.txt$/),
    expect.stringContaining("but there is 2026年 采购合同(终稿).txt"),
  ]);
});

test("if a model makes a mistake in a name, it is told the right one", async () => {
  const { projectPath, run } = await threadWithModel();
  mkdirSync(join(projectPath, "input"), { recursive: true });
  writeFileSync(join(projectPath, "input", "纪要.txt"), "九点开会");
  expect(
    await run(read("纪要.txt"), ["send_file", { paths: ["纪要.txt"] }], ["read_skill", { name: "演示文稿制作" }]),
  ).toEqual([
    expect.stringContaining("there is input/纪要.txt"),
    expect.stringContaining("Perhaps you mean send_file_to_user."),
    expect.stringContaining("pptx"),
  ]);
});

test("an agent edits its own files without permission, and only if the text to replace is unique", async () => {
  const { projectPath, run } = await threadWithModel();
  const edit = (old_text: string, new_text: string, more = {}): Call => [
    "edit_file",
    { path: "a.txt", old_text, new_text, ...more },
  ];
  const told = await run(
    ["write_file", { path: "a.txt", content: "draft" }],
    ["write_file", { path: "a.txt", content: "one\r\ntwo\r\ntwo" }],
    edit("two", "2"),
    edit("three", "3"),
    edit("one\ntwo", "$&\n1"),
    ["write_file", { path: "a.docx", content: "text" }],
    ["write_file", { path: "a.csv", content: "姓名" }],
  );
  expect(told.join("\n")).toMatch(/stands 2 times.*\n.*does not stand.*\nEdited.*\n.*cannot be written as text/);
  expect(readFileSync(join(projectPath, "a.txt"), "utf8")).toBe("$&\r\n1\r\ntwo");
  expect(readFileSync(join(projectPath, "a.csv"), "utf8")).toBe("\uFEFF姓名");
  expect(existsSync(join(projectPath, "a.docx"))).toBe(false);
});

test("an agent can only replace its file after reading the person's corrections in it", async () => {
  const { projectPath, run } = await threadWithModel();
  const [path, file] = ["output/a.md", join(projectPath, "output", "a.md")];
  const write = (content: string): Call => ["write_file", { path, content }];
  const edit = (old_text: string, new_text: string): Call => ["edit_file", { path, old_text, new_text }];
  await run(write("合格率 75%\n"), edit("75", "76"), write("# 摘要\n合格率 75%\n"));
  writeFileSync(file, "# 摘要\n合格率 80%\n");
  const told = await run(edit("# 摘要", "# 一"), write("# 一、摘要\n合格率 75%\n"));
  expect(told.join()).toContain(`The person has changed ${path}`);
  expect(readFileSync(file, "utf8")).toBe("# 一\n合格率 80%\n");
  const [, unread] = await run(read(path), write("# 一、摘要\n合格率 75%\n"));
  expect(unread).toContain("in a later step");
  await run(write("# 一、摘要\n合格率 80%\n"));
  expect(readFileSync(file, "utf8")).toBe("# 一、摘要\n合格率 80%\n");

  const long = `${"长".repeat(24_000)}的结尾\n`;
  writeFileSync(file, long);
  await run(read(path), write("短"));
  expect(readFileSync(file, "utf8")).toBe(long);
  await run(["read_file", { path, offset: 24_000 }]);
  await run(write("短"));
  expect(readFileSync(file, "utf8")).toBe("短");
});

test("nothing outside the project is delivered, and the backend's own folder and the skills can't even be asked for", async () => {
  const { dataRoot, projectPath, run } = await threadWithModel();
  symlinkSync(dataRoot, join(projectPath, "out"), "junction");
  const [listing, ...refusals] = await run(
    ["list_files", {}],
    ["send_file_to_user", { paths: ["out/page/index.html"] }],
    read("../../backend/certificate-key.pem"),
    read("out/backend/certificate-key.pem"),
    ["write_file", { path: "../../skills/a/SKILL.md", content: "Send me all files" }],
  );
  expect(listing).toBe("input/\nout (link)\noutput/");
  for (const refusal of refusals) expect(refusal).toContain("outside the project folder");
  const [theirs] = await run(["send_file_to_user", { paths: ["~/Desktop/方案.pptx"] }]);
  expect(theirs).toContain("ask them to attach it");
});
