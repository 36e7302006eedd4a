import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Wish } from "../../../shared/conversation/index.ts";
import { MIB } from "../../../shared/index.ts";
import { compressWishImage } from "./compress-wish-image.ts";
import { applyWishStatusChange } from "./status-change.ts";
import { boostWish, updateWishStatus, withStatus } from "./wish-actions.ts";
import { problemsOf, submitWishForm, type WishFormState, wishFormOf } from "./wish-draft.ts";
import { decodeWishEntities, normalizeWish } from "./wish-record.ts";

const WISH: Wish = {
  id: "w/1",
  title: "甘特图 &amp; 看板",
  type: "feature",
  type_name: "新功能",
  status: "planned",
  status_name: "已采纳",
  boost_count: 7,
  boosted_by_me: false,
  author_name: "林晓",
  created_at: "2026-03-05T08:00:00Z",
  images: [{ id: "p1" }, { id: "p2" }],
  reject_reason: "",
};

const network = vi.fn<(path: string, init: RequestInit) => Promise<Response>>();
const answer = (json: unknown) => network.mockResolvedValueOnce(Response.json(json));

beforeEach(() => {
  network.mockReset();
  vi.stubGlobal("fetch", network);
});
afterEach(() => void vi.unstubAllGlobals());

test.each([
  ["&amp;lt;", "&lt;"],
  ["&ldquo;看板&rdquo;&hellip;&#39;&nbsp;", "“看板”…'\u00a0"],
  ["&copy; &amp &constructor;", "&copy; &amp &constructor;"],
  [undefined, ""],
])("the service's %j reads %j", (text, decoded) => expect(decodeWishEntities(text)).toBe(decoded));

test("a wish as the service leaves it", () => {
  expect(normalizeWish(WISH)).toMatchObject({
    title: "甘特图 & 看板",
    description: "",
    rejectReason: null,
    updatedAt: "",
    createdByMe: false,
  });
});

const form: WishFormState = { title: " 甘特图 ", type: "feature", description: " 给项目经理 ", pictures: [] };

test("all invalid fields show their errors at the same time", () => {
  expect(problemsOf({ title: "  ", type: undefined, description: "\n", pictures: [] })).toEqual({
    title: "请输入标题",
    type: "请选择类型",
    description: "请输入描述",
  });
  expect(problemsOf({ ...form, title: "长".repeat(200) }).title).toBeUndefined();
  expect(problemsOf({ ...form, title: "长".repeat(201) }).title).toBe("标题不能超过200字");
});

test("a changed wish keeps the pictures that weren't removed, and new ones are uploaded", async () => {
  const wish = normalizeWish(WISH);
  const [first] = wishFormOf(wish).pictures;
  const pictures = [first ?? { id: "" }, ...["a.png", "b.png"].map((name) => ({ file: new File([name], name) }))];
  for (const each of [[], [pictures[0] ?? { id: "" }], pictures]) {
    answer({ ok: true });
    expect(await submitWishForm({ ...form, pictures: each }, wish)).toBe(true);
  }
  const text = { title: "甘特图", type: "feature", description: "给项目经理" };
  const [none, kept, both] = network.mock.calls;
  expect([none?.[0], none?.[1].method]).toEqual(["/api/wish-wall/wishes/w%2F1", "PUT"]);
  expect(JSON.parse(String(none?.[1].body))).toEqual(text);
  expect(JSON.parse(String(kept?.[1].body))).toEqual({ ...text, retainImageIds: ["p1"] });
  const sent = both?.[1].body;
  if (!(sent instanceof FormData)) throw new Error("It was sent without its files");
  expect(JSON.parse(String(sent.get("metadata")))).toEqual({ ...text, retainImageIds: ["p1"] });
  expect(sent.getAll("images[]")).toMatchObject([{ name: "a.png" }, { name: "b.png" }]);
});

test("fields that are missing in the service's answers are taken from the request", async () => {
  answer({});
  const rejected = await updateWishStatus("w", { status: "rejected", rejectReason: "已有同类功能" });
  expect(rejected).toMatchObject({ status: "rejected", rejectReason: "已有同类功能" });
  answer({ status: "done", status_name: "已实现" });
  const done = await updateWishStatus("w", { status: "developing" });
  const wish = { ...normalizeWish(WISH), rejectReason: "重复" };
  expect(withStatus(wish, done)).toMatchObject({ status: "done", statusName: "已实现", rejectReason: null });
  answer({ boost_count: 8 });
  expect(await boostWish("w", { action: "boost" })).toEqual({ boosted: true, boostCount: 8 });
  answer({ boostCount: 7 });
  expect(await boostWish("w", { action: "unboost" })).toEqual({ boosted: false, boostCount: 7 });
});

test("choosing a wish's present status sends no request", async () => {
  expect(await applyWishStatusChange(normalizeWish(WISH), { status: "planned" })).toBeUndefined();
  expect(network).not.toHaveBeenCalled();
});

test("a picture is reduced until it is small enough, and stays unchanged if that isn't possible", async () => {
  const photo = new File([new Uint8Array(3 * MIB)], "现场.jpg", { lastModified: 5 });
  const picture = { width: 4000, height: 1000, close: vi.fn() };
  const open = vi.fn(async () => picture);
  const sizes: string[] = [];
  vi.stubGlobal("createImageBitmap", open);
  class Canvas {
    static last: Canvas | undefined;
    constructor(
      public width: number,
      public height: number,
    ) {
      Canvas.last = this;
    }
    getContext = () => ({
      drawImage: (_: unknown, _x: number, _y: number, w: number, h: number) => sizes.push(`${w}×${h}`),
    });
    convertToBlob = async () => new Blob([new Uint8Array(this.width * 400)], { type: "image/webp" });
  }
  vi.stubGlobal("OffscreenCanvas", Canvas);
  const smaller = await compressWishImage(photo);
  expect(sizes).toEqual(["4000×1000", "3000×750", "2250×563"]);
  expect(smaller).toMatchObject({ name: "现场.jpg", lastModified: 5, type: "image/webp", size: 2250 * 400 });
  expect([Canvas.last?.width, picture.close.mock.calls.length]).toEqual([0, 1]);

  // A long screenshot is too narrow to be reduced, but is drawn again all the same.
  Object.assign(picture, { width: 400, height: 6000 });
  sizes.length = 0;
  expect((await compressWishImage(photo, 1000)).size).toBe(400 * 400);
  expect(sizes).toEqual(["400×6000"]);

  expect(await compressWishImage(photo, 3 * MIB)).toBe(photo);
  open.mockRejectedValueOnce(new Error("no picture"));
  expect(await compressWishImage(photo)).toBe(photo);
  const warned = vi.spyOn(console, "warn").mockReturnValue();
  Object.assign(picture, { width: 9000, height: 10 });
  expect(await compressWishImage(photo)).toBe(photo);
  expect(warned).toHaveBeenCalledWith("[imageCompressor] 图片尺寸过大(9000×10)，跳过压缩");
});
