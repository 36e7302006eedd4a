import { appendFileSync, readdirSync, statSync, symlinkSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { zipSync } from "fflate";
import { expect, test } from "vitest";
import { sha256 } from "../../../machine/index.ts";
import { buildDeck, shapeXml } from "../../../pptx-runtime/testing/index.ts";
import { mapValues } from "../../../shared/index.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import {
  listStyleTemplates,
  loadStyleTemplate,
  PptxAttachmentBroker,
  PptxConversationStore,
  PptxGeneratedPageBroker,
  saveStyleSidecar,
  saveStyleTemplate,
} from "./index.ts";
import { scratchFolder } from "./testing/scratch-folder.ts";

const zipped = (parts: Record<string, string>) =>
  zipSync(mapValues<string, Uint8Array>(parts, (xml) => Buffer.from(xml)));

test("a chat can be continued after an older format, a repeated message or an incomplete record", async () => {
  const { folder, write } = scratchFolder();
  const store = new PptxConversationStore(folder);
  const { chatId } = await store.resolve("path:a", "a.pptx");
  const older = JSON.stringify({ seq: 7, messageId: "old", role: "user", text: "old", ts: "2020" });
  const file = write(`pptx-conversations/chats/${sha256(Buffer.from(chatId))}.jsonl`, older);
  const say = (text: string) => store.append("path:a", chatId, { messageId: text, role: "user", text });
  const texts = async () => (await store.load("path:a", chatId)).map(({ text }) => text);
  for (const text of ["one", "one", "torn"]) await say(text);
  truncateSync(file, statSync(file).size - 9);
  await say("two");
  expect(await texts()).toEqual(["old", "one", "two"]);
  await store.resolve("path:a", "a.pptx", { newChat: true });
  await say("three");
  const { id } = await store.createProject(" Plans ");
  await store.moveDocument("path:a", id);
  expect(await store.timeline(id)).toMatchObject([{ fileName: "a.pptx", preview: "three" }]);
  await store.deleteProject(id);
  expect(await store.listProjects()).toMatchObject([{ id: "default", fileCount: 1 }]);
  await expect(store.load("path:b", chatId)).rejects.toThrow("CONVERSATION_NOT_BOUND");
});

test.each([
  [
    "a.docx",
    zipped({
      "word/document.xml": "<w:p><w:t>a &lt;b&gt;</w:t><w:tab/><w:t>c</w:t></w:p><w:p/><w:p><w:t>d</w:t></w:p>",
    }),
    "a <b>\tc\nd",
  ],
  ["a.pptx", buildDeck({ slides: ["x", "y"].map((text) => shapeXml({ text })) }), "## Slide 1\nx\n\n## Slide 2\ny"],
  [
    "a.xlsx",
    smallWorkbook([{ name: "三季度", rows: '<row r="1"><c r="B1"><v>7</v></c></row>' }]),
    "1 sheet:\n- 三季度: A1:B1\n\n# 三季度\nrow | A | B\n1 |  | 7",
  ],
])(
  "a dropped %s can only be read by the view where it was dropped, and only until it changes",
  async (name, bytes, text) => {
    const { folder, write } = scratchFolder();
    const path = write(name, bytes);
    const broker = new PptxAttachmentBroker(join(folder, "spool"));
    const token = `drop:${"0".repeat(16)}`;
    await broker.registerDrop(1, token, path);
    const { accepted, rejected } = await broker.addDropTokens(1, [token, token]);
    expect(rejected).toEqual(["Dropped attachment has expired"]);
    expect(await broker.readText(1, accepted[0]?.path)).toMatchObject({ text });
    expect(await broker.readText(2, accepted[0]?.path)).toMatchObject({ error: "ATTACHMENT_NOT_FOUND" });
    appendFileSync(path, "!");
    expect(await broker.readText(1, accepted[0]?.path)).toMatchObject({ error: "ATTACHMENT_CHANGED" });
  },
);

test.each([
  ["GBK", [0xc7, 0xf8, 0xd3, 0xf2]],
  ["UTF-16", [0xff, 0xfe, 0x3a, 0x53, 0xdf, 0x57]],
  ["UTF-8 with its mark", [0xef, 0xbb, 0xbf, 0xe5, 0x8c, 0xba, 0xe5, 0x9f, 0x9f]],
])("an attached table in %s is read as it was written", async (_, bytes) => {
  const { folder, write } = scratchFolder();
  const broker = new PptxAttachmentBroker(join(folder, "spool"));
  const { accepted } = await broker.addPickedPaths(1, [write("a.csv", Buffer.from(bytes))]);
  expect(await broker.readText(1, accepted[0]?.path)).toMatchObject({ text: "区域" });
});

test("a generated page can only be used once, unchanged, and by the view that has requested it", async () => {
  const { folder } = scratchFolder();
  const broker = new PptxGeneratedPageBroker(folder);
  const marker = await broker.issue(Buffer.from("page"), 1, "a");
  await expect(broker.consume([marker], 1, "b")).rejects.toThrow("foreign");
  const twice = await Promise.allSettled([1, 2].map(() => broker.consume([marker], 1, "a")));
  expect(twice).toMatchObject([{ value: [Buffer.from("page")] }, { status: "rejected" }]);
  const changed = await broker.issue(Buffer.from("page"), 1, "a");
  for (const name of readdirSync(folder)) writeFileSync(join(folder, name), "PAGE");
  await expect(broker.consume([changed], 1, "a")).rejects.toThrow("integrity");
});

test("styles are kept by name and beside a deck, and never through a link", async () => {
  const { folder, write } = scratchFolder();
  const style = { topic: "t", styleSkill: "blue", createdAt: "now" };
  const templates = join(folder, "templates");
  for (const name of ["a/b", "a\\b", "..", " "])
    expect(await saveStyleTemplate(templates, name, style)).toMatchObject({ error: "Invalid template name" });
  await saveStyleTemplate(templates, " Blue ", style);
  expect(await saveStyleSidecar(write("Deck.PPTX", ""), style)).toEqual({ ok: true });
  symlinkSync(join(folder, "Deck.styleskill.json"), join(templates, "Link.json"), "junction");
  expect(await listStyleTemplates(templates)).toEqual([{ name: "Blue", topic: "t", createdAt: "now" }]);
  expect(await loadStyleTemplate(templates, "Blue")).toMatchObject({ styleSkill: "blue" });
  expect(await loadStyleTemplate(templates, "Link")).toMatchObject({ ok: false });
  expect(await saveStyleTemplate(templates, "Link", style)).toMatchObject({ ok: false });
});
