import { beforeEach, describe, expect, it, vi } from "vitest";
import { elementDurableId, type OpenedPptx, parseMasterPart, type SlideModel, savePptx } from "../../file/index.ts";
import { comparePackages, NO_DIFFERENCE, TINY_PNG } from "../../testing/index.ts";
import { failureReceiptOp, forkOpenedForOps, REGISTRY, runTxn } from "../index.ts";
import {
  apply,
  EL,
  element,
  freezeDeck,
  LAYOUT_PATH,
  on,
  openSampleDeck,
  refusalOf,
  savedXml,
} from "../testing/sample-deck.ts";

const NOTE = "Nothing was applied (atomic); fix the reported fields and resend this shard.";
const box = { x: 10, y: 20, cx: 300, cy: 400 };
const fill = on(EL.shape, "setFill", { fill: "#FF0000" });
const move = on(EL.text, "setTransform", { box });
const addBox = { op: "addElement", target: { slide: 0 }, kind: "rect", offset: box };
const retitleLayout = {
  op: "setText",
  target: { part: LAYOUT_PATH, el: "e_2" },
  paragraphs: [{ runs: [{ text: "Edited" }] }],
};

let opened: OpenedPptx;
beforeEach(async () => {
  opened = await openSampleDeck();
});

async function expectUnchangedBy(work: () => void): Promise<void> {
  const [deck, file] = [structuredClone(opened.deck), await savePptx(opened)];
  work();
  expect(opened.deck).toEqual(deck);
  expect(comparePackages(file, await savePptx(opened))).toEqual(NO_DIFFERENCE);
}

describe("a transaction", () => {
  const misspelt = on(EL.shape, "setFill", { fil: "#FF0000" });

  it("needs ops", () => {
    const failures = [{ index: 0, op: { op: "(none)" }, error: "ops must be a non-empty array." }];
    expect(runTxn(opened, { ops: [], dryRun: true })).toEqual({ applied: false, failures });
  });

  it("reports every fault of an atomic batch, and leaves the deck exactly as it was", () =>
    expectUnchangedBy(() => {
      const { applied, failures = [] } = runTxn(opened, { ops: [fill, misspelt, move, misspelt, null] });
      expect(applied).toBe(false);
      expect(failures.map(({ index }) => index)).toEqual([1, 3, 4]);
      expect(failures[0]?.error).toMatch(/\nUsage: setFill \{fill:.* Nothing was applied/);
      expect(failures[1]).toEqual({
        index: 3,
        op: { op: "setFill", target: misspelt.target, echoedChars: JSON.stringify(misspelt).length },
        error: `ops[1] failed the same way. ${NOTE}`,
      });
    }));

  it.each([
    ["slide", [fill, on(EL.shape, "setImageFill", { source: { bytes: new Uint8Array([1]), ext: "gif" } })]],
    ["interactive", [move, addBox, on(EL.picture, "deleteElement")]],
    ["part", [retitleLayout]],
  ])("restores the deck when the real pass fails after %s ops", (_, first) =>
    expectUnchangedBy(() => {
      const last = REGISTRY.get("deleteElement");
      if (!last) throw new Error("deleteElement is not registered");
      const { run } = last;
      const spy = vi.spyOn(last, "run").mockImplementation((op, ctx) => {
        if (ctx.opened === opened && op.fails) throw new Error("boom");
        return run(op, ctx);
      });
      const result = runTxn(opened, { ops: [...first, on(EL.table, "deleteElement", { fails: true })] });
      spy.mockRestore();
      expect(result.failures).toMatchObject([{ index: first.length, error: `boom\nUsage: deleteElement {} ${NOTE}` }]);
    }),
  );

  it("applies the sound ops one by one when asked to", () => {
    const result = runTxn(opened, { ops: [fill, misspelt, move, misspelt], isolation: "per_op" });
    expect(result).toMatchObject({ applied: true, records: [{ op: fill, slideId: "s_1" }, { op: move }] });
    expect(result.failures?.[1]?.error).toBe("ops[1] failed the same way.");
    expect(runTxn(opened, { ops: [misspelt], isolation: "per_op" })).toMatchObject({ applied: false, records: [] });
  });

  it("only plans in a dry run", () =>
    expectUnchangedBy(() => {
      const ops = [fill, misspelt, { ...move, target: { slide: "s_2", el: "e_2" } }, retitleLayout];
      const { plan, failures } = runTxn(opened, { ops, dryRun: true });
      expect(plan).toEqual(["[0] setFill s0/e_3", "[2] setTransform ss_2/e_2", `[3] setText ${LAYOUT_PATH}/e_2`]);
      expect(failures).toMatchObject([{ index: 1, op: misspelt }]);
    }));

  it("lets later ops address what earlier ones created", () => {
    const created = { ...addBox, clientRef: "card" };
    const [first, second] = apply(opened, created, on("@card", "setFill", { fill: "transparent" }));
    const id = first?.reference?.id ?? "";
    expect(second).toMatchObject({ op: { target: { el: id } }, notice: "ops[1].fill 已归一为无填充。" });
    expect(element(opened, id)).toMatchObject({ fill: { type: "none" } });
    expect(runTxn(opened, { ops: [created, created] }).failures?.[0]?.error).toContain('"card" was already created');
  });

  it("reports the final ids of new elements, even if a later op has changed them", () => {
    const table = { op: "addTable", target: { slide: 0 }, rows: 1, cols: 1, offset: box };
    const created = apply(opened, addBox, table).flatMap((record) => record.created ?? []);
    expect(created).toEqual(opened.deck.slides[0]?.elements.slice(-2).map(({ id }) => id));
  });

  it.each([
    [{ ...fill, clientRef: "a" }, "clientRef is only valid on an operation that creates exactly one element."],
    [{ ...addBox, clientRef: "1" }, "clientRef must be an identifier of 1–80 characters, starting with a letter."],
    [on("@x", "deleteElement"), 'Unknown transaction reference "@x"; create its clientRef before using it.'],
    [{ ...fill, target: { slide: "1" } }, 'op "setFill": no slide "1". Available: [s_1, s_2, s_3].'],
    [{ ...fill, target: { slide: 1.5 } }, 'op "setFill": slide index 1.5 is out of range (0-2).'],
    [
      { ...fill, target: {} },
      'needs target.slide (a 0-based index or a durable "s_<n>" id; this deck has 3 slide(s)).',
    ],
    [{ ...fill, target: { slide: 0 } }, 'op "setFill" needs target.el (an element id on slide 0).'],
    [{ ...fill, target: { part: "x" } }, 'no master/layout part "x". Available: [ppt/slideMasters/slideMaster1.xml, '],
    [{ op: "ungroupElement", target: { slide: 0, part: LAYOUT_PATH } }, "cannot target a master/layout part"],
    [
      { ...fill, target: { slide: 0, el: EL.picture } },
      "targets a picture element — it only works on text/shape elements.",
    ],
    [{ ...fill, group: EL.text }, 'no group "e_2" on slide 0. Available groups: ['],
    [{ op: "deleteElement", target: { slide: 0, el: EL.child, group: EL.group } }, "]. note: group was passed inside"],
    [on(EL.child, "setFill", { fill: "none" }), '"e_8" is a child of group "e_7"; send the op again with group:"e_7"'],
    [on(EL.child, "deleteElement"), '"e_8" is a child of group "e_7"; this op edits no group\'s child.'],
    [on("", "groupElements", { els: [EL.text, "e_12345678"] }), '"e_12345678" (durable e_<guid8> form) on slide 0.'],
  ])("tells the sender what is wrong with %j", (op, message) => {
    expect(refusalOf(opened, op)).toContain(message);
  });

  it("a failed op is repeated in the answer, but not if it is long", () => {
    const sized = (length: number) => ({ op: "x", row: 1, text: "a".repeat(length - 28) });
    expect(failureReceiptOp(sized(300))).toEqual(sized(300));
    expect(failureReceiptOp(sized(301))).toEqual({ op: "x", row: 1, echoedChars: 301 });
    expect(failureReceiptOp({ op: "x", bytes: TINY_PNG })).toEqual({
      op: "x",
      bytes: { omitted: TINY_PNG.length, binary: true },
    });
  });

  it.each([fill, on(EL.shape, "setLink", { link: null }), on("", "flipElements", { els: [EL.shape], axis: "h" })])(
    "gives what $op edits a durable id that the file keeps",
    async (op) => {
      apply(opened, op);
      const id = elementDurableId(element(opened, EL.shape)) ?? "";
      expect(id).toMatch(/^e_[0-9a-f]{8}$/);
      expect(await savedXml(opened, id)).toContain('id="3"');
    },
  );

  it("writes an edited layout back, and reads every slide again", () => {
    const parts = new Map<string, SlideModel>();
    const layout = parseMasterPart(opened.archive, LAYOUT_PATH);
    if (layout) parts.set(LAYOUT_PATH, layout);
    const lastSlide = opened.deck.slides[2];
    expect(runTxn(opened, { ops: [retitleLayout], parts }).applied).toBe(true);
    expect(opened.archive.readText(LAYOUT_PATH)).toContain("Edited");
    expect(layout?.elements[0]?.anchor.originalXml).toContain("Edited");
    expect(opened.deck.slides[2]).not.toBe(lastSlide);
  });

  it("a change of the page size isn't overwritten by an earlier version of a layout", () => {
    const place = { op: "setTransform", target: retitleLayout.target, box };
    apply(opened, place, { op: "setSlideSize", cx: 2 * 12192000, cy: 6858000 });
    expect(opened.archive.readText(LAYOUT_PATH)).toContain('<a:ext cx="600" cy="400"/>');
  });
});

describe("a fork", () => {
  it("copies only the moved element and its connector for a drag", () => {
    const { slides } = forkOpenedForOps(opened, [move]).deck;
    const shared = new Set<unknown>([...opened.deck.slides, ...(opened.deck.slides[0]?.elements ?? [])]);
    expect(slides.map((slide) => shared.has(slide))).toEqual([false, true, true]);
    expect(slides[0]?.elements.filter((el) => !shared.has(el)).map(elementDurableId)).toEqual([EL.text, EL.connector]);
  });

  it("copies no slide for a change of the slide list", () => {
    const { slides } = forkOpenedForOps(opened, [{ op: "moveSlide", target: { slide: 0 }, to: 1 }]).deck;
    expect(slides.filter((slide, index) => slide !== opened.deck.slides[index])).toEqual([]);
  });

  it.each([
    ["a child moves", [on(EL.child, "setTransform", { box, group: EL.group })]],
    ["the group is named in the target", [{ ...move, target: { slide: 0, el: EL.child, group: EL.group } }]],
    ["a table's grid is resized", [on(EL.table, "setTransform", { box, resizeTableGrid: true })]],
    ["an insertion names an element", [{ ...addBox, target: move.target }]],
    [
      "a new element takes a shape id that a connector still holds",
      [
        ...[EL.shape, EL.picture, EL.table, EL.group, EL.chart].map((el) => on(el, "deleteElement")),
        { ...addBox, clientRef: "a" },
        on("@a", "setTransform", { box }),
      ],
    ],
    ["a layout is edited", [retitleLayout]],
    ["a slide is pasted as a picture", [{ op: "pasteSlide", afterIndex: 0, mode: "picture", png: "AAAA" }]],
    ["a slide's duplication names an element", [on(EL.text, "duplicateSlide")]],
  ])("keeps the original whole when %s", (_, ops) => {
    if (ops.length > 1)
      apply(
        opened,
        on(EL.connector, "setConnectorEndpoints", { p1: box, p2: box, end: { targetId: EL.group, idx: 0 } }),
      );
    expect(runTxn(forkOpenedForOps(freezeDeck(opened), ops), { ops, detached: true }).failures).toBeUndefined();
  });
});
