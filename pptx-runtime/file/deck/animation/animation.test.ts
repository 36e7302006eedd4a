import { expect, test } from "vitest";
import { buildDeck, editDeck, shapeXml, slideAt } from "../../../testing/index.ts";
import {
  ANIMATION_EFFECTS,
  getSlideAnimations,
  openPptx,
  type SlideAnimation,
  type SlideModel,
  setSlideAnimations,
} from "../../index.ts";
import { captures } from "../deck.fixture.ts";

const anim = (fields: Partial<SlideAnimation> = {}): SlideAnimation => ({
  spid: 2,
  effect: "fade",
  trigger: "onClick",
  durationMs: 500,
  delayMs: 0,
  ...fields,
});

/** Sets the lists one after another. Returns the slide after it was saved and opened again. */
async function animated(after: string, ...lists: SlideAnimation[][]): Promise<SlideModel> {
  const { reopened } = await editDeck({ slides: [{ shapes: shapeXml(), after }] }, (opened) => {
    for (const list of lists) setSlideAnimations(slideAt(opened), list);
  });
  return slideAt(reopened);
}

const par = (attributes: string, delay: number | string, children: string) =>
  `<p:par><p:cTn ${attributes}><p:stCondLst><p:cond delay="${delay}"/></p:stCondLst><p:childTnLst>${children}</p:childTnLst></p:cTn></p:par>`;
const effect = (preset: string, nodeType = "clickEffect", delay = 0, target = '<p:spTgt spid="2"/>') =>
  par(
    `id="40" ${preset} grpId="6" nodeType="${nodeType}"`,
    delay,
    `<p:animEffect filter="foreign"><p:cBhvr><p:cTn id="41" dur="500"/><p:tgtEl>${target}</p:tgtEl></p:cBhvr></p:animEffect>`,
  );
const step = (delay: number, effects: string) => par('id="4"', delay, effects);
const sequence = (nodeType: string, steps: string) =>
  `<p:seq><p:cTn id="2" nodeType="${nodeType}"><p:childTnLst>${par('id="3"', "indefinite", steps)}</p:childTnLst></p:cTn></p:seq>`;
const timing = (sequences: string, builds = "") =>
  `<p:timing><p:tnLst><p:par><p:cTn id="1" nodeType="tmRoot"><p:childTnLst>${sequences}</p:childTnLst></p:cTn></p:par></p:tnLst>${builds}</p:timing>`;
const FADE = 'presetClass="entr" presetID="10"';
const MAIN = sequence("mainSeq", step(0, effect(FADE)));
const INTERACTIVE = sequence("interactiveSeq", step(0, effect(FADE)));

test("every effect can be written and read again, and all nodes have different ids", async () => {
  const list = ANIMATION_EFFECTS.map((name) =>
    anim({
      effect: name,
      durationMs: name.endsWith("appear") ? 0 : 500,
      ...(name === "motionPath" ? { motionPath: "M 0 0 L 1 0" } : {}),
    }),
  );
  const slide = await animated("", list);
  expect(getSlideAnimations(slide)).toEqual(list);
  const ids = captures(slide.bodySuffix, / id="(\d+)"/g);
  expect(new Set(ids).size).toBe(ids.length);
  expect(slide.bodySuffix).toContain('path="M 0 0 L 1 0 E"');
});

test("triggers are written as groups of a click with delays, and each shape gets its entry in the build list", async () => {
  const list = [
    anim({ trigger: "withPrev" }),
    anim({ trigger: "withPrev", durationMs: 1000, delayMs: 200 }),
    anim({ trigger: "afterPrev", delayMs: 100, spid: 7 }),
    anim({ delayMs: 250, spid: 7, paragraph: 1 }),
  ];
  const slide = await animated('<p:extLst><p:ext uri="x"/></p:extLst>', list);
  expect(getSlideAnimations(slide)).toEqual(list);
  const starts = captures(slide.bodySuffix, /<p:par><p:cTn [^>]*><p:stCondLst><p:cond delay="(\w+)"/g);
  expect(starts.join(" ")).toBe("0 0 0 200 1300 indefinite 0 250");
  expect(slide.bodySuffix).toContain(
    '<p:bldLst><p:bldP spid="2" grpId="0"/><p:bldP spid="2" grpId="1"/>' +
      '<p:bldP spid="7" grpId="0" uiExpand="1" build="p"/></p:bldLst></p:timing><p:extLst>',
  );
});

test.each([
  ["entr", 22, 4, "wipeDown"],
  ["entr", 22, 8, "wipe"],
  ["exit", 99, 0, "fadeOut"],
  ["emph", 99, 0, "pulse"],
  ["mediacall", 1, 0, "fade"],
  ["path", 42, 0, "motionPath"],
])("preset %s %i/%i reads as %s; ink and interactive effects don't read", async (kind, id, subtype, name) => {
  const ink = effect(FADE, "clickEffect", 0, '<p:inkTgt spid="9"/>');
  const own = effect(`presetClass="${kind}" presetID="${id}" presetSubtype="${subtype}"`);
  const slide = await animated(timing(sequence("mainSeq", step(0, ink + own)) + INTERACTIVE));
  expect(getSlideAnimations(slide)).toMatchObject([{ effect: name }]);
});

test.each<[string, SlideAnimation[], boolean]>([
  ["an added click", [anim(), anim({ spid: 3 })], true],
  ["an added follower", [anim(), anim({ trigger: "afterPrev" })], true],
  ["a paragraph of a shape built whole", [anim(), anim({ paragraph: 0 })], true],
  ["another delay", [anim({ delayMs: 300 })], true],
  ["another place and trigger", [anim({ spid: 3 }), anim({ trigger: "afterPrev", delayMs: 10 })], true],
  ["another target", [anim({ spid: 3 })], false],
  ["another length", [anim({ durationMs: 900 })], false],
])("a foreign effect and %s", async (_, list, isKept) => {
  const slide = await animated(timing(MAIN), list);
  expect(getSlideAnimations(slide)).toEqual(list);
  expect(captures(slide.bodySuffix, /filter="(foreign)"/g)).toHaveLength(isKept ? 1 : 0);
});

test("the list that a slide has changes nothing", async () => {
  expect((await animated(timing(MAIN), [anim()])).bodySuffix).toContain(timing(MAIN));
});

test("replacing an effect keeps the playback of a clip in the same step, and the build entries of other effects", async () => {
  const play = effect('presetClass="mediacall" presetID="1"').replace('grpId="6"', 'grpId="0"');
  const other = effect(FADE, "clickEffect", 0, '<p:spTgt spid="3"/>');
  const entry = '<p:bldP spid="2" grpId="0" animBg="1"/>';
  const before = timing(
    sequence("mainSeq", step(0, other + play)),
    `<p:bldLst><p:bldP spid="3" grpId="6"/>${entry}</p:bldLst>`,
  );
  expect(getSlideAnimations(await animated(before))).toEqual([anim({ spid: 3 }), anim({ media: "play" })]);
  const { bodySuffix } = await animated(before, [anim({ effect: "spin" }), anim()]);
  expect(bodySuffix).toContain(play);
  expect(bodySuffix).toContain(`<p:bldLst><p:bldP spid="2" grpId="1"/>${entry}</p:bldLst>`);
});

test("an effect after another one keeps its delay, and can be replaced without changing the other one", async () => {
  const steps = timing(sequence("mainSeq", step(0, effect(FADE)) + step(500, effect(FADE, "afterEffect", 250))));
  const follower = anim({ trigger: "afterPrev", delayMs: 250 });
  expect(getSlideAnimations(await animated(steps))).toEqual([anim(), follower]);
  const { bodySuffix } = await animated(steps, [anim(), { ...follower, durationMs: 900 }]);
  expect(bodySuffix).toContain(effect(FADE));
  expect(bodySuffix).toMatch(/id="42"[^>]* grpId="6" nodeType="afterEffect"><p:stCondLst><p:cond delay="250"/);
});

const GRAPHIC = '<p:bldGraphic spid="5" grpId="0"/>';
const alternatives = (choice: string) =>
  `<mc:AlternateContent xmlns:mc="mc"><mc:Choice>${choice}</mc:Choice><mc:Fallback>${choice}</mc:Fallback></mc:AlternateContent>`;

test.each([
  ["", ""],
  [timing(MAIN), ""],
  [alternatives(timing(MAIN)), alternatives("")],
  [
    timing(MAIN + INTERACTIVE, `<p:bldLst><p:bldP spid="2" grpId="6"/>${GRAPHIC}</p:bldLst>`),
    timing(INTERACTIVE, `<p:bldLst>${GRAPHIC}</p:bldLst>`),
  ],
])("an empty list removes the main sequence and no more (%#)", async (before, after) => {
  expect((await animated(before, [])).bodySuffix).toBe(`</p:spTree></p:cSld>${after}</p:sld>`);
});

test.each([
  ["no main sequence", timing(INTERACTIVE), true],
  ["a main sequence without children", timing(`<p:seq><p:cTn id="2" nodeType="mainSeq"/></p:seq>${INTERACTIVE}`), true],
  ["nothing in it", "<p:timing/>", false],
])("a timing with %s takes a list", async (_, before, interactive) => {
  const slide = await animated(before, [anim({ effect: "spin" })]);
  expect(getSlideAnimations(slide)).toEqual([anim({ effect: "spin" })]);
  expect(slide.bodySuffix.includes(INTERACTIVE)).toBe(interactive);
});

test.each([{ effect: "toString" }, { trigger: "soon" }, { durationMs: Number.NaN }, { spid: -1 }, { paragraph: 0.5 }])(
  "%j is refused and leaves the slide untouched",
  async (fault) => {
    const slide = slideAt(await openPptx(buildDeck()));
    const before = { ...slide };
    expect(() => setSlideAnimations(slide, [anim(), Object.assign(anim(), fault)])).toThrow("Invalid animation 1");
    expect(slide).toEqual(before);
  },
);

test("a paragraph is written with the element of the format, and also read from a misspelt one", async () => {
  const target = (name: string) => `<p:spTgt spid="2"><p:txEl><${name} st="1" end="1"/></p:txEl></p:spTgt>`;
  expect((await animated("", [anim({ paragraph: 1 })])).bodySuffix).toContain(target("p:pRg"));
  for (const name of ["p:pRg", "p:pgRg"]) {
    const slide = await animated(timing(sequence("mainSeq", step(0, effect(FADE, "clickEffect", 0, target(name))))));
    expect(getSlideAnimations(slide)).toMatchObject([{ paragraph: 1 }]);
  }
});

test("an appended effect doesn't take the build entry of a kept one", async () => {
  const spin = anim({ effect: "spin" });
  const { bodySuffix } = await animated("", [anim(), spin], [spin], [spin, anim()]);
  expect(captures(bodySuffix, /grpId="(\d+)"/g)).toEqual(["1", "2", "1", "2"]);
});
