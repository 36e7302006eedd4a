import { describe, expect, it } from "vitest";
import { editSlide, groupXml, shapeXml } from "../../testing/index.ts";
import { deleteElement, getSlideAnimations, setSlideAnimations, ungroupElement } from "../index.ts";

const shapes = [shapeXml({ id: 2, text: "a" }), groupXml([shapeXml({ id: 4, text: "b" })], { id: 3 })];
const fade = (spid: number) => ({ spid, effect: "fade", trigger: "onClick", durationMs: 500, delayMs: 0 }) as const;

describe("the timing of a slide", () => {
  it.each([
    ["deleted", 0, [3, 4]],
    ["deleted", 1, [2]],
    ["dissolved", 1, [2, 4]],
  ])("loses the effects of %s element %i", async (how, index, left) => {
    const { slide, xml } = await editSlide(shapes.join(""), ({ opened, slide, id }) => {
      setSlideAnimations(slide, [2, 3, 4].map(fade));
      return how === "deleted" ? deleteElement(opened, slide, id(index)) : ungroupElement(opened, 0, id(index));
    });
    expect(getSlideAnimations(slide)).toEqual(left.map(fade));
    expect(new Set(xml.match(/(?<=spid=")\d+/g)?.map(Number))).toEqual(new Set(left));
  });

  const target = (spid: number) => `<p:tgtEl><p:spTgt spid="${spid}"/></p:tgtEl>`;
  const set = (spid: number) => `<p:set><p:cBhvr><p:cTn/>${target(spid)}</p:cBhvr></p:set>`;
  const node = (name: string, children: string, conditions = "") =>
    `<${name}><p:cTn>${conditions}<p:childTnLst>${children}</p:childTnLst></p:cTn></${name}>`;
  const timing = (nodes: string) => nodes && `<p:timing><p:tnLst>${node("p:par", nodes)}</p:tnLst></p:timing>`;

  it.each([
    ["playback", `<p:video><p:cMediaNode><p:cTn/>${target(2)}</p:cMediaNode></p:video>`, set(3)],
    ["triggered sequence", node("p:seq", set(3), `<p:stCondLst><p:cond>${target(2)}</p:cond></p:stCondLst>`), set(3)],
    ["only effect", node("p:seq", node("p:par", set(2))), ""],
  ])("loses a deleted shape's %s and nothing else", async (_, own, others) => {
    const deck = { slides: [{ shapes, after: timing(own + others) }] };
    const { xml } = await editSlide(deck, ({ opened, slide, id }) => deleteElement(opened, slide, id(0)));
    expect(/<p:timing.*<\/p:timing>/.exec(xml)?.[0] ?? "").toBe(timing(others));
  });
});
