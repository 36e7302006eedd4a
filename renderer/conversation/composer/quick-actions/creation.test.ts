import { afterEach, expect, test, vi } from "vitest";
import { deferred } from "../../../../shared/index.ts";
import { chooseForCreation, takeCreationChoice, withCreationChoice } from "./creation-choice.ts";
import { fetchReferenceImages, referTo } from "./reference-images.ts";

afterEach(() => void vi.unstubAllGlobals());

test("the options that were chosen for a poster or music are added to its message", () => {
  const [poster, music] = ["[[quick_action:创意海报]] 年会", "[[quick_action:音乐生成]] 年会"];
  chooseForCreation("d", { posterStyle: "pixel-art", posterRatio: "auto", musicTimbre: "女" });
  chooseForCreation("d", { musicTemplate: "合唱" });
  const choice = takeCreationChoice("d");
  expect(withCreationChoice(poster, choice)).toBe(`${poster}\n风格：像素风`);
  expect(withCreationChoice(poster, { ...choice, posterRatio: "9:16" })).toBe(`${poster}\n风格：像素风，比例：9:16`);
  expect(withCreationChoice(music, choice)).toBe(`${music}\n音色：女，模板：合唱`);
  expect(withCreationChoice("年会", choice)).toBe("年会");
  expect(withCreationChoice(poster, takeCreationChoice("d"))).toBe(poster);
});

const answer = (type: string, wait: Promise<void> = Promise.resolve()) =>
  wait.then(() => new Response(new Blob(["x"], { type }), { status: 200 }));

test("the pictures of a template have its name, and missing ones are left out", async () => {
  const answers: Record<string, () => Promise<Response>> = {
    "/a/1.PNG": () => answer(""),
    "/a/2": async () => new Response("", { status: 404 }),
    "/a/3.JPG": () => answer(""),
    "/a/4.webp": () => answer("image/avif"),
  };
  vi.stubGlobal("fetch", (address: string) => answers[address]?.());
  const files = await fetchReferenceImages({
    title: "新品",
    referenceImages: [...Object.keys(answers), "/a/5"],
  });
  expect(files.map(({ name, type }) => [name, type])).toEqual([
    ["新品-参考图1.PNG", "image/png"],
    ["新品-参考图3.JPG", "image/jpeg"],
    ["新品-参考图4.webp", "image/avif"],
  ]);
});

test("only the pictures of the template that was chosen last are attached to the message", async () => {
  const late = deferred();
  vi.stubGlobal("fetch", (address: string) => answer("", address.includes("first") ? late.promise : undefined));
  const first = referTo("d", { title: "一", referenceImages: ["/a/first.png"] });
  const second = await referTo("d", { title: "二", referenceImages: ["/a/second.png"] });
  late.resolve();
  expect([await first, second]).toEqual([[], [expect.objectContaining({ name: "二-参考图1.png" })]]);
});
