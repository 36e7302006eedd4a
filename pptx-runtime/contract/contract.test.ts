import { createHash } from "node:crypto";
import { describe, expect, test } from "vitest";
import { z } from "zod";
import { MIB } from "../../shared/index.ts";
import { aiProviderId } from "../records/index.ts";
import {
  isSlidesWireEvent,
  isSlidesWireResponse,
  PHASE3_INTERNAL_CONTRACT_HASH,
  PHASE3_PUBLIC_CONTRACT_HASH,
  PUBLIC_SLIDES_API_INVOKE_METHODS,
  PUBLIC_SLIDES_API_METHOD_BY_CHANNEL,
  parseSlidesPersistenceChangedPayload,
  parseSlidesWireRequest,
  SLIDES_EVENT_WIRE_SCHEMA_V1,
  SLIDES_INTERNAL_BRIDGE_SCHEMA_V1,
  SLIDES_WIRE_SCHEMA_V1,
  slidesPersistenceChangedPayloadWireSchemaV1,
} from "./index.ts";
import { singleNode } from "./render/nodes.ts";
import { slideRecord } from "./render/slide.ts";

function fingerprintOf(contract: object): string {
  const described = (_: string, value: unknown) =>
    value instanceof z.ZodType ? { ...z.toJSONSchema(value, { unrepresentable: "any", reused: "ref" }) } : value;
  return createHash("sha256").update(JSON.stringify(contract, described)).digest("hex");
}

test("the stored fingerprints match the contracts (after an intended change, copy the new one into fingerprints.ts)", () => {
  expect({ PHASE3_PUBLIC_CONTRACT_HASH, PHASE3_INTERNAL_CONTRACT_HASH }).toEqual({
    PHASE3_PUBLIC_CONTRACT_HASH: fingerprintOf([
      SLIDES_WIRE_SCHEMA_V1,
      SLIDES_EVENT_WIRE_SCHEMA_V1,
      slidesPersistenceChangedPayloadWireSchemaV1,
      slideRecord,
      singleNode,
    ]),
    PHASE3_INTERNAL_CONTRACT_HASH: fingerprintOf(SLIDES_INTERNAL_BRIDGE_SCHEMA_V1),
  });
});

test("each method has its own channel", () => {
  expect(PUBLIC_SLIDES_API_METHOD_BY_CHANNEL.size).toBe(PUBLIC_SLIDES_API_INVOKE_METHODS.length);
  expect(PUBLIC_SLIDES_API_METHOD_BY_CHANNEL.get("slides:native:ai-brw-status")?.method).toBe("aiBrwStatus");
});

const element = { slideIndex: 0, sourceId: "e_2" };
const pdf = { filePath: "a.pdf", widthPx: 4, heightPx: 3 };
const providers = Object.fromEntries(aiProviderId.options.map((id) => [id, { apiKey: "", model: "m" }]));
const nested = (depth: number) => Array.from({ length: depth }).reduce((inner) => [inner], 1);

test.each<[method: string, valid: unknown[], ...invalid: unknown[]]>([
  ["getRenderSlides", [], [0], {}],
  ["newBlank", [320], [319.5], [4096.01], [Number.NaN], ["960"]],
  ["getNotes", [2 ** 53 - 1], [2 ** 53], [-1], [1.5], []],
  ["getLink", [0, "x".repeat(512)], [0, "😀".repeat(512)]],
  ["deleteElement", [element], [{ ...element, extra: undefined }], [{ slideIndex: 0 }], [null]],
  ["editText", [{ ...element, groupId: undefined, paragraphs: [] }], [{ ...element, groupId: null, paragraphs: [] }]],
  ["webSearch", ["q", undefined], ["q", 0], ["q", 2.5], ["q", 5, 5]],
  ["aiBrwStatus", [undefined], ["yes"]],
  ["landGeneratedPages", [["m"], 960, undefined, undefined, undefined], [["m"], 960, "append"], [[], 960]],
  ["copySlide", [0, "x".repeat(16 * MIB)], [0, "x".repeat(16 * MIB + 1)]],
  ["setTransition", [{ slideIndex: -1, kind: "fade" }], [{ slideIndex: -2, kind: "fade" }]],
  ["groupElements", [{ slideIndex: 0, sourceIds: ["a", "b"] }], [{ slideIndex: 0, sourceIds: ["a"] }]],
  ["exportPdf", [{ ...pdf, streamToken: "t" }], [{ ...pdf, streamToken: "t", pngsBase64: ["AA"] }]],
  [
    "setAiSettings",
    [{ provider: "custom", providers }],
    [{ provider: "custom", providers: { ...providers, other: providers.custom } }],
    [{ provider: "custom", providers: { custom: providers.custom } }],
  ],
  [
    "cloudGeneratePage",
    [{ brief: "", deckContext: { deep: nested(40) } }],
    [{ brief: "", deckContext: { deep: nested(100_000) } }],
    [{ brief: "", deckContext: { endless: Number.POSITIVE_INFINITY } }],
  ],
])("the arguments of %s", (method, valid, ...invalid) => {
  expect(parseSlidesWireRequest(method, valid)).toBe(valid);
  expect(invalid.map((args) => parseSlidesWireRequest(method, args) !== undefined)).not.toContain(true);
});

const onShape = { target: { slide: "s_1", el: "e_2" } };
const picture = { target: { slide: 0 }, ext: "png", offset: { x: 0, y: 0, cx: 1, cy: 2 } };

test.each<[op: string, valid: object, ...changes: object[]]>([
  [
    "deleteElement",
    { ...onShape, clientRef: "a".repeat(80) },
    { op: "setImageFill" },
    { unit: "px" },
    { clientRef: "a".repeat(81) },
    { clientRef: "1a" },
    { target: { el: "e_2" } },
    { target: { slide: 0, part: "ppt/x.xml", el: "e_2" } },
    { target: { slide: 0, el: "" } },
  ],
  ["deleteSlide", { target: { slide: 0 } }, onShape, { target: { slide: -1 } }],
  ["setSlideSize", { cx: 2, cy: 1 }, { target: { slide: 0 } }, { cx: 0 }],
  ["setStroke", { ...onShape, stroke: null }, { stroke: undefined }],
  ["setShapeAdjust", { ...onShape, adjust: { adj: 1 } }, { adjust: {} }],
  ["setCustomGeometry", { ...onShape, customGeometry: { fillPath: "M 0 0" } }, { customGeometry: { path: "" } }],
  ["addPicture", { ...picture, bytes: new Uint8Array(1) }, { bytes: new Uint8Array(20 * MIB + 1) }, { bytes: "AA" }],
  ["setChart", { ...onShape, patch: { pointColors: { "01": { 2: null } } } }, { patch: { pointColors: { a: {} } } }],
])("the op %s", (op, valid, ...changes) => {
  const passes = (change: object) => parseSlidesWireRequest("applyTxn", [{ ops: [{ op, ...valid, ...change }] }]);
  expect([{}, ...changes].map((change) => Boolean(passes(change)))).toEqual([true, ...changes.map(() => false)]);
});

describe("answers and events", () => {
  const box = { x: 0, y: 0, w: -5, h: 1, rotationDeg: 0, flipH: false, flipV: false, centerX: 0, centerY: 0 };
  const shape = { type: "shape", id: "", sourceId: "", box, fill: { kind: "none" } };
  const slide = { widthPx: 4, heightPx: 3, scale: 1, background: { kind: "none" }, nodes: [] };
  const inGroups = (node: object, depth: number) =>
    Array.from({ length: depth }).reduce(
      (child) => ({ type: "group", id: "", sourceId: "", box, children: [child] }),
      node,
    );
  const deck = { slides: [slide], size: { cx: 4, cy: 3 } };

  test.each([
    ["a shape within groups", inGroups(shape, 50), true],
    ["a picture at a page's own address", { type: "picture", id: "", sourceId: "", box, dataUrl: "blob:a" }, true],
    ["a number that is none, deep down", inGroups({ ...shape, box: { ...box, x: Number.NaN } }, 3), false],
    ["a field of another kind of node", { ...shape, swatches: [] }, false],
    ["null for an optional record", { ...shape, text: null }, false],
    ["groups without end", inGroups(shape, 100_000), false],
  ])("%s", (_, node, passes) => {
    expect(isSlidesWireResponse("getRenderSlides", [{ ...slide, nodes: [node] }])).toBe(passes);
  });

  test("only a method without a result may return undefined", () => {
    const methods = ["presenterEnd", "getRenderSlides", "toString"];
    expect(methods.map((method) => isSlidesWireResponse(method, undefined))).toEqual([true, false, false]);
    expect(isSlidesWireResponse("privateFontData", new Uint8Array(2))).toBe(true);
    expect(isSlidesWireResponse("privateFontData", "AAA=")).toBe(false);
  });

  test.each([
    ["onDeckChanged", [{ ...deck, revision: 3, stateId: "s" }], true],
    ["onDeckChanged", [{ ...deck, bindingGeneration: 1 }], false],
    ["onCloseSaveRequest", [true], false],
    ["onAiStream", [{ requestId: "r", type: "ping" }], true],
    ["constructor", [], false],
  ])("%s with %j", (name, args, passes) => expect(isSlidesWireEvent(name, args)).toBe(passes));

  test("a persistence change", () => {
    const payloads = [{ sourceRevision: 3, dirty: false }, { sourceRevision: -1, dirty: false }, { sourceRevision: 3 }];
    expect(payloads.map(parseSlidesPersistenceChangedPayload)).toEqual([payloads[0], undefined, undefined]);
  });
});
