import { randomUUID } from "node:crypto";
import { expect, test } from "vitest";
import { channelOf, SLIDES_CHANNELS } from "../../pptx-runtime/contract/index.ts";
import { nextEditor, type SlidesEditor } from "../driver/index.ts";
import { deckSaying, openedDeck } from "./behind-the-page.ts";

/**
 * Sends a request from the context of the bridge script, as a manipulated page would. Returns the message of a failure.
 */
async function invoke({ window, page }: SlidesEditor, channel: string, payload: object): Promise<unknown> {
  const session = await window.context().newCDPSession(page);
  const worlds = new Map<string, number>();
  session.on("Runtime.executionContextCreated", ({ context }) => worlds.set(context.name, context.id));
  await session.send("Runtime.enable");
  const expression = `desktopBridge.invoke(...${JSON.stringify([channel, payload])}).catch((error) => error.message)`;
  const request = { expression, contextId: worlds.get("desktop"), awaitPromise: true, returnByValue: true };
  const { result } = await session.send("Runtime.evaluate", request);
  await session.detach();
  return result.value;
}

test("a replayed request is applied once, and a stale or foreign sender is refused", async () => {
  const { home, program, editor } = await openedDeck();
  const otherPath = home.write("other.pptx", deckSaying("Other"));
  program.launchAgain([otherPath]);
  const other = await nextEditor(program, otherPath);
  const slideCounts = () =>
    Promise.all(
      [editor, other].map((one) => one.ask(async ({ slidesApi }) => (await slidesApi.getRenderSlides())?.length)),
    );

  const bootstrap = await editor.ask(({ slidesRuntime }) => slidesRuntime.getRuntimeBootstrap());
  const { contractHash, internalContractHash, viewEpoch, documentId, bindingGeneration, revision } = bootstrap;
  const request = (expectedRevision: number) => ({
    contractHash,
    viewEpoch,
    documentId,
    bindingGeneration,
    expectedRevision,
    requestId: `request:${randomUUID()}`,
    args: [{ sourceIndex: 0, fitWidthPx: 960 }],
  });
  const addSlide = channelOf("addBlankSlide");
  const first = request(revision);
  const answer = await invoke(editor, addSlide, first);
  expect(await invoke(editor, addSlide, first)).toEqual(answer);
  expect(await slideCounts()).toEqual([2, 1]);

  const internal = {
    contractHash,
    internalContractHash,
    viewEpoch,
    requestId: first.requestId,
    method: "capabilities",
    request: {},
  };
  expect(await invoke(editor, SLIDES_CHANNELS.internalInvoke, internal)).toMatchObject({
    value: { aiPanelReady: true },
  });
  expect(await invoke(other, SLIDES_CHANNELS.internalInvoke, internal)).toContain("invalid or stale");
  await invoke(other, addSlide, request(revision + 1));
  await invoke(editor, addSlide, request(revision));
  expect(await slideCounts()).toEqual([2, 1]);

  await editor.ask(({ slidesApi }) => slidesApi.save().then(() => slidesApi.newBlank(960)));
  await invoke(editor, addSlide, request(0));
  expect(await slideCounts()).toEqual([1, 1]);
});
