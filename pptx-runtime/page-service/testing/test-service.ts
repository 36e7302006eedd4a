/** The service with a real workspace. It is called like a page does, and every answer is checked by its schema. */
import { readFile } from "node:fs/promises";
import { EMU_PER_PX } from "../../../shared/index.ts";
import {
  isSlidesWireResponse,
  type RenderNode,
  type SlidesArgs,
  type SlidesMethod,
  type SlidesResult,
} from "../../contract/index.ts";
import { NodeSlidesRenderResources } from "../../host-services/index.ts";
import {
  type Box,
  buildDeck,
  groupXml,
  pictureXml,
  shapeXml,
  solidFillXml,
  TINY_PNG,
  tableXml,
} from "../../testing/index.ts";
import { FIT_WIDTH, person } from "../../workspace/testing/edits.ts";
import { testHost } from "../../workspace/testing/test-workspace.ts";
import { type SlidesApiCallContext, type SlidesApiPlatform, SlidesApiService } from "../index.ts";
import { findRenderNode } from "../render-nodes.ts";

/** A different image than the deck's own. */
export const OTHER_PNG = Buffer.concat([TINY_PNG, Buffer.from("other")]);
export const AT_FIT_WIDTH = { fitWidthPx: FIT_WIDTH };

/** The elements of the first slide of `sampleDeck`. */
export const SHAPE = { slideIndex: 0, sourceId: "e_2" };
export const NEIGHBOUR = { slideIndex: 0, sourceId: "e_3" };
export const PICTURE = { slideIndex: 0, sourceId: "e_4" };
export const TABLE = { slideIndex: 0, sourceId: "e_5" };
export const GROUP = { slideIndex: 0, sourceId: "e_6" };
export const MEMBER = { slideIndex: 0, sourceId: "e_7", groupId: "e_6" };
export const MEMBER_PICTURE = { slideIndex: 0, sourceId: "e_8", groupId: "e_6" };

const px = (...[x, y, w, h]: Box): Box => [x * EMU_PER_PX, y * EMU_PER_PX, w * EMU_PER_PX, h * EMU_PER_PX];

export function sampleDeck(): Uint8Array {
  const members = [
    shapeXml({ id: 7, box: px(600, 400, 120, 60), preset: "roundRect", text: "In" }),
    pictureXml("rId9", { id: 8, box: px(740, 420, 60, 80) }),
  ];
  const shapes = [
    shapeXml({ id: 2, box: px(10, 20, 300, 100), preset: "roundRect", text: "Hello" }),
    shapeXml({ id: 3, box: px(400, 20, 200, 90), properties: solidFillXml("112233"), text: "World" }),
    pictureXml("rId9", { id: 4, box: px(10, 200, 100, 100) }),
    tableXml(
      [
        ["a", "b"],
        ["c", "d"],
      ],
      { id: 5, box: px(200, 200, 300, 120) },
    ),
    groupXml(members, { id: 6, box: px(600, 400, 200, 100) }),
  ];
  return buildDeck({
    slides: [
      { shapes, rels: [{ id: "rId9", type: "image", target: "../media/image1.png" }] },
      shapeXml({ id: 2, text: "Second" }),
      shapeXml({ id: 2, text: "Third" }),
    ],
    masters: [{ shapes: shapeXml({ id: 20, box: px(0, 690, 400, 30), text: "Footer" }) }],
    parts: { "ppt/media/image1.png": TINY_PNG },
  });
}

/**
 * A platform whose user always chooses the same picture of 400 by 300 pixels, which the web also returns, or the same
 * clip.
 */
function testPlatform(): SlidesApiPlatform {
  const image = { bytes: OTHER_PNG, ext: "png", natural: { width: 400, height: 300 } };
  return {
    invoke: async () => ({ handled: false }),
    pickInsertFile: async (kind) =>
      kind === "image" ? { ...image, name: "photo.png" } : { bytes: OTHER_PNG, ext: "mp4", name: "clip.mp4" },
    fetchRemoteImage: async () => image,
    readGeneratedPages: async (_, markers) => markers.map((text) => buildDeck({ slides: [shapeXml({ text })] })),
  };
}

export function testService(overrides: Partial<SlidesApiPlatform> = {}) {
  const host = testHost({ renderResources: new NodeSlidesRenderResources() });
  const { workspace } = host;
  const service = new SlidesApiService({ workspace, platform: { ...testPlatform(), ...overrides } });
  let views = 0;

  async function open(deck = sampleDeck()) {
    const viewPageId = ++views;
    const path = await host.put(`${viewPageId}.pptx`, deck);
    const { accessToken } = await workspace.open(person(), { path, ...AT_FIT_WIDTH });
    const { viewToken } = await workspace.attachView(accessToken, { ...AT_FIT_WIDTH, sink() {} });
    const context: SlidesApiCallContext = { viewPageId, viewToken, requestId: "request:test" };

    const send = (method: SlidesMethod, args: unknown[], more?: Partial<SlidesApiCallContext>) =>
      service.handlers[method](accessToken, args, { ...context, ...more });
    async function call<Method extends SlidesMethod>(
      method: Method,
      ...args: SlidesArgs<Method>
    ): Promise<SlidesResult<Method>> {
      const answer = await send(method, args);
      if (isSlidesWireResponse(method, answer)) return answer;
      throw new Error(`${method} answered against its schema: ${JSON.stringify(answer)}`);
    }
    const version = () => workspace.documentMetrics(accessToken);

    return {
      accessToken,
      viewToken,
      send,
      call,
      version,
      node: (id: string, slideIndex = 0) => findRenderNode(workspace.renderSlide(accessToken, slideIndex).nodes, id),
      /** The first text of each slide. */
      titles: () =>
        workspace.querySnapshot(accessToken).slides.map(({ nodes }) => textOf(nodes.find((node) => !node.decoration))),
      async saved(): Promise<Uint8Array> {
        await call("save");
        return readFile(path);
      },
    };
  }

  return { service, workspace, open };
}

export type TestView = Awaited<ReturnType<ReturnType<typeof testService>["open"]>>;

export function textOf(node: RenderNode | undefined): string {
  const lines = node && "text" in node ? (node.text?.lines ?? []) : [];
  return lines.map(({ runs }) => runs.map(({ text }) => text).join("")).join("\n");
}

export function paragraphsOf(text: string) {
  return [{ runs: [{ text }] }];
}
