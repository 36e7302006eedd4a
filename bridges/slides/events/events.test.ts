import { describe, expect, test, vi } from "vitest";
import {
  NATIVE_SLIDES_API_EVENT_CHANNEL,
  pictureMediaType,
  type RenderSlide,
  SentSlides,
  SLIDES_CONTROL_CHANNELS,
} from "../../../pptx-runtime/contract/index.ts";
import { buildDeck, shapeXml, TINY_PNG } from "../../../pptx-runtime/testing/index.ts";
import { deckWithEdges } from "../../../pptx-runtime/workspace/testing/edits.ts";
import { MIB } from "../../../shared/index.ts";
import { eventually, frameAt, testView } from "../testing/test-view.ts";

const { query } = SLIDES_CONTROL_CHANNELS;

describe("the screen follows the document", () => {
  test("only updates changed slides, also after an undo, and not for edits that the page has drawn already", async () => {
    const { api, editElsewhere, onScreen } = await testView();
    await api.editTransform(frameAt(1, 52), { projected: true });
    await editElsewhere(2, 63);
    await editElsewhere(0, 41);
    await eventually(() => expect(onScreen()).toEqual([41, 20, 63]));
    await api.undo();
    await eventually(() => expect(onScreen()).toEqual([10, 20, 63]));
  });

  test("when the document changes during a refresh", async () => {
    const { api, line, editElsewhere, onScreen } = await testView();
    await api.isDirty();
    line.intercept(query, (pass) => pass().finally(() => api.editTransform(frameAt(2, 63))));
    await editElsewhere(0, 41);
    await eventually(() => expect(onScreen()).toEqual([41, 20, 63]));
  });

  test("when events were lost", async () => {
    const { api, lost, editElsewhere, onScreen } = await testView();
    await api.editTransform(frameAt(0, 41));
    await eventually(() => expect(onScreen()).toEqual([41, 20, 30]));
    const heard = vi.fn();
    api.onEvent(heard);
    lost.events = 1;
    await editElsewhere(1, 52);
    await editElsewhere(2, 63);
    await eventually(() => expect(onScreen()).toEqual([41, 52, 63]));
    expect(heard.mock.calls[0]).toMatchObject([{ kind: "resync-required", payload: { reason: "event-sequence-gap" } }]);
  });

  test("reports a refresh that failed, and repeats it on request", async () => {
    const { api, runtime, line, broker, editElsewhere, onScreen } = await testView();
    const failed = vi.fn();
    api.onRefreshFailed(failed);
    await api.isDirty();
    line.intercept(query, () => Promise.reject(new Error("lost")));
    vi.spyOn(broker, "streamEgress").mockRejectedValueOnce(new Error("RESOURCE_EGRESS_PROFILE_BUSY"));
    await editElsewhere(0, 41);
    await eventually(() => expect(failed.mock.calls).toMatchObject([[{ message: "RESOURCE_EGRESS_PROFILE_BUSY" }]]));
    runtime.refreshDeck();
    await eventually(() => expect(onScreen()).toEqual([41, 20, 30]));
  });
});

test("a page that resumes learns what can be undone, and then of each change to that", async () => {
  const { api } = await testView({ resume: true });
  const heard = vi.fn();
  api.onHistoryChanged(heard);
  await eventually(() => expect(heard).toHaveBeenCalled());
  await api.editTransform(frameAt(0, 41));
  await api.undo();
  await eventually(() =>
    expect(heard.mock.calls.flat()).toEqual([
      { canUndo: true, canRedo: false },
      { canUndo: true, canRedo: true },
    ]),
  );
});

test("a slide is only transferred once, even if it is in several lists, and a page that has it gets a reference", async () => {
  const { api, runtime, line, inDocument } = await testView();
  const kept = new SentSlides();
  const show = (slides: readonly RenderSlide[]) => runtime.showSlides(slides.map(({ slideId = "" }) => slideId));
  api.onSlidesSent((message) => kept.take(message));
  const crossed = () =>
    line.traffic.flatMap(({ value }) => (Object(value).kind === "slides" ? Object(value).sent : []));

  const edges = (slides: readonly RenderSlide[]) => slides.map(({ nodes }) => Math.round(nodes[0]?.box.x ?? -1));

  const first = kept.complete(await api.moveSlide({ fromIndex: 0, toIndex: 2 }))?.slides ?? [];
  expect(edges(first)).toEqual([20, 30, 10]);
  show(first);
  const second = kept.complete(await api.moveSlide({ fromIndex: 0, toIndex: 2 }))?.slides ?? [];
  expect(second.map((slide) => first.indexOf(slide))).toEqual([1, 2, 0]);
  expect(crossed()).toHaveLength(3);
  show(second);

  await api.editTransform(frameAt(1, 41));
  expect(inDocument()).toEqual([30, 41, 20]);
  const third = kept.complete(await api.deleteSlide(0)) ?? [];
  expect(edges(third)).toEqual([41, 20]);
  expect(crossed()).toHaveLength(4);
});

describe("pictures", () => {
  function deckOn(picture: Uint8Array, length: number) {
    const background = '<p:bg><p:bgPr><a:blipFill><a:blip r:embed="rId9"/></a:blipFill></p:bgPr></p:bg>';
    const rels = [{ id: "rId9", type: "image", target: "../media/back.png" }];
    const slides = Array.from({ length }, () => ({ background, rels, shapes: shapeXml() }));
    return buildDeck({ slides, parts: { "ppt/media/back.png": picture } });
  }

  const addressesIn = (slides: RenderSlide[] | null) =>
    (slides ?? []).map(({ background }) => (background.kind === "image" && background.dataUrl) || "");

  test("a shared background is only transferred once, and its address contains its type", async () => {
    const picture = Buffer.concat([TINY_PNG, Buffer.alloc(MIB, 7)]);
    const { api, runtime, line } = await testView({ deck: deckOn(picture, 40) });
    const addresses = [await api.getRenderSlides(), await api.deleteSlide(0)].flatMap(addressesIn);
    const [address = ""] = addresses;
    expect(addresses).toEqual(Array(79).fill(address));
    expect([address.slice(0, 5), pictureMediaType(address)]).toEqual(["blob:", "image/png"]);
    expect(picture.equals((await runtime.readPicture(address)) ?? Buffer.of())).toBe(true);
    expect(line.traffic.filter(({ value }) => Object(value).kind === "picture")).toHaveLength(1);
  });

  test("an address can be sent back, and is valid as long as its document is shown", async () => {
    const { api, runtime, platform, switchTo } = await testView({ deck: deckOn(TINY_PNG, 1) });
    const mediaUrls = addressesIn(await api.getRenderSlides());
    platform.invoke.mockResolvedValue({ handled: true, value: { text: "A dot" } });
    await api.analyzeMedia({ mediaUrls, requirements: "Describe it" });
    const dataUrl = `data:image/png;base64,${Buffer.from(TINY_PNG).toString("base64")}`;
    expect(platform.invoke.mock.calls).toMatchObject([[{ args: [{ mediaUrls: [dataUrl] }] }]]);
    await switchTo(deckWithEdges(70));
    await eventually(async () => expect(await runtime.readPicture(mediaUrls[0] ?? "")).toBeNull());
  });
});

test("an audience gets ink in order, requests missing events, and gets none of another audience", async () => {
  const view = await testView({ role: "audience", resume: true });
  const { api, line, stamp, binding, sendApiEvent, sent } = view;
  const heard = vi.fn();
  api.onShowInk(heard);
  const event = { ...stamp, ...binding(), eventSequence: 5, name: "onShowInk", args: [{ type: "stray" }] };
  sendApiEvent("onShowInk", { type: "clear" });
  for (const other of [{ viewEpoch: "other" }, { bindingGeneration: 9 }, { eventSequence: 1 }, {}]) {
    line.toPage(NATIVE_SLIDES_API_EVENT_CHANNEL, { ...event, ...other });
  }
  await eventually(() => expect(sent("requestInkResync")).toEqual([{ afterSequence: 1 }]));
  const strokes = [{ color: "red", points: [0.1, 0.2].map((x) => ({ x, y: 0.5 })) }];
  view.sendInternalEvent("replaceInkSnapshot", { eventId: "ink:1", sequence: 1, strokes });
  await eventually(() => expect(sent("ackPresenterInk")).toEqual([{ eventId: "ink:1", sequence: 1 }]));
  expect(heard.mock.calls.flat()).toEqual([
    { type: "clear" },
    { type: "clear" },
    { type: "stroke-start", x: 0.1, y: 0.5, color: "red" },
    { type: "stroke-move", x: 0.2, y: 0.5 },
  ]);
  expect(await api.getRenderSlides()).toHaveLength(3);
  expect(view.flushForExport).not.toHaveBeenCalled();
});
