import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { AiProviderId, AiStreamChunk } from "../../pptx-runtime/contract/index.ts";
import { buildDeck, shapeXml } from "../../pptx-runtime/testing/index.ts";
import {
  answerDialog,
  nextEditor,
  openDeck,
  pickPath,
  type SlidesEditor,
  startScriptedModel,
  startSlides,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { setText, shown } from "./behind-the-page.ts";

const KEY = "a-key-that-must-stay-secret";

async function editorWithModel() {
  const home = testHome();
  const { model, env } = await startScriptedModel(home);
  onTestFinished(() => model.close());
  const editor = await openDeck(home, buildDeck({ slides: [shapeXml({ id: 2, text: "Original" })] }), env);
  return { home, model, env, editor };
}

function choose(editor: SlidesEditor, provider: AiProviderId) {
  return editor.ask(
    async ({ slidesApi }, { provider, apiKey }) => {
      const settings = await slidesApi.getAiSettings();
      settings.providers[provider].apiKey = apiKey;
      await slidesApi.setAiSettings({ ...settings, provider });
      return slidesApi.getAiSettings();
    },
    { provider, apiKey: KEY },
  );
}

/** Sends a request with a pasted picture of 2 MB, and returns the events of the response. */
function stream(editor: SlidesEditor) {
  return editor.ask(async ({ slidesApi, slidesAttachments }) => {
    const bytes = new Uint8Array(2_000_000);
    bytes.set([0xff, 0xd8, 0xff]);
    const { accepted } = await slidesAttachments.addPastedImage(bytes, "jpg");
    const picture = await slidesAttachments.readAttachmentImage(accepted[0]?.path ?? "");
    const images = picture.ok ? [{ base64: picture.base64, mime: picture.mime }] : [];
    const settings = await slidesApi.getAiSettings();
    const chunks: AiStreamChunk[] = [];
    await new Promise((resolve, reject) => {
      const stop = slidesApi.onAiStream((chunk) => {
        // Pings are sent during the pauses of a slow stream.
        if (chunk.type !== "ping") chunks.push(chunk);
        if (chunk.type === "done" || chunk.type === "error") resolve(stop());
      });
      slidesApi
        .aiStream({ requestId: "r", settings, system: "", messages: [{ role: "user", text: "Hi", images }] })
        .catch(reject);
    });
    return chunks;
  });
}

test("a saved key and a pasted picture reach each protocol, also after a restart, and the key shows nowhere", async () => {
  const { home, model, env, editor } = await editorWithModel();
  model.fallback = { text: "你好", toolCalls: [{ name: "read", input: { page: 2 } }] };
  for (const provider of ["anthropic", "gemini", "openai"] as const) {
    expect(JSON.stringify(await choose(editor, provider))).not.toContain(KEY);
    expect(await stream(editor)).toMatchObject([
      { text: "你好" },
      { toolCall: { input: { page: 2 } } },
      { type: "done" },
    ]);
    const { protocol, apiKey, images } = model.requests.at(-1) ?? {};
    expect([protocol, apiKey, images?.[0]?.base64.length]).toEqual([provider, KEY, 2_666_668]);
  }
  await editor.program.kill();
  const again = await nextEditor(await startSlides(home, { args: [editor.path], env }), editor.path);
  model.script({ error: `Wrong key ${KEY}` });
  expect(await stream(again)).toMatchObject([{ type: "error", error: "Wrong key [REDACTED]" }]);
  const files = readdirSync(home.userData).filter((name) => /^pptx-ai-.*json/.test(name));
  expect(files).toHaveLength(2);
  expect(files.map((name) => readFileSync(join(home.userData, name))) + home.log).not.toContain(KEY);
});

test("a generated page is inserted, the chat is kept after a Save As, and quitting during an answer asks first", async () => {
  const { home, model, editor } = await editorWithModel();
  const slides = await editor.ask(async ({ slidesApi, slidesProjects }) => {
    const elements = [{ type: "text", x: 9, y: 9, w: 400, h: 90, paragraphs: [{ runs: [{ text: "Generated" }] }] }];
    const { marker = "" } = await slidesApi.localGeneratePage({ specJson: JSON.stringify({ elements }) });
    await slidesApi.landGeneratedPages([marker], 960, "insert_at", 1, "Deck");
    const { chatId } = await slidesProjects.resolveChat();
    await slidesProjects.appendChat({
      chatId,
      messageId: `message:${crypto.randomUUID()}`,
      role: "user",
      text: "Kept",
    });
    return (await slidesApi.getRenderSlides())?.map((slide) => JSON.stringify(slide));
  });
  expect(slides).toEqual([expect.stringContaining("Original"), expect.stringContaining("Generated")]);

  await choose(editor, "openai");
  model.script({ text: "Thinking", hold: true });
  stream(editor).catch(() => {});
  await expect.poll(() => model.requests).toHaveLength(1);
  await setText(editor, "Edited meanwhile");
  expect(await shown(editor)).toContain("meanwhile");
  const saving = editor.ask(({ slidesApi }) => slidesApi.saveAs("other.pptx"));
  await pickPath(editor.window, home.path("other.pptx"));
  await saving;
  const chat = await editor.ask(async ({ slidesProjects }) =>
    slidesProjects.loadChat(await slidesProjects.resolveChat()),
  );
  expect(chat).toMatchObject([{ text: "Kept" }]);

  editor.program.requestQuit();
  await answerDialog(editor.window, "取消可中止操作");
  expect(await editor.program.exited).toBe(0);
});
