import { describe, expect, it } from "vitest";
import { savePptx } from "../../file/index.ts";
import { comparePackages, NO_DIFFERENCE, newPackageProblems } from "../../testing/index.ts";
import {
  CANONICAL_APPLY_TXN_OP_NAMES,
  forkOpenedForOps,
  OP_DOCS,
  OP_NAMES,
  opDocumentMutationScope,
  opVocabulary,
  REGISTRY,
  runTxn,
} from "../index.ts";
import { exampleOp } from "../testing/op-examples.ts";
import { freezeDeck, openSampleDeck, refusalOf } from "../testing/sample-deck.ts";

describe("the catalogue", () => {
  it("documents exactly the ops that are registered", () => {
    expect([...REGISTRY.keys()].sort()).toEqual(Object.keys(OP_DOCS).sort());
  });

  it.each(OP_NAMES)("%s runs from its example, on a fork that never writes into the original", async (name) => {
    const original = freezeDeck(await openSampleDeck());
    const before = await savePptx(original);
    const ops = [await exampleOp(name, original)];
    const draft = forkOpenedForOps(original, ops);

    expect(runTxn(draft, { ops, detached: true }).failures).toBeUndefined();
    const after = await savePptx(freezeDeck(draft));
    expect(comparePackages(before, after)).not.toEqual(NO_DIFFERENCE);
    expect(await newPackageProblems(before, after)).toEqual([]);
    expect(comparePackages(before, await savePptx(original))).toEqual(NO_DIFFERENCE);
  });

  it("has the whole deck copied only for ops that are for the whole deck", () => {
    const scopesOf = (isMeant: (group: string) => boolean) =>
      new Set(OP_NAMES.filter((name) => isMeant(OP_DOCS[name].group)).map(opDocumentMutationScope));
    expect(scopesOf((group) => group !== "slide" && group !== "deck")).toEqual(new Set(["slide"]));
    expect(scopesOf((group) => group === "slide")).toEqual(new Set(["slide", "deck"]));
  });

  it("offers agents all but the program's own ops", async () => {
    const lines = opVocabulary().split("\n");
    expect(lines[1]).toMatch(/^- element: deleteElement, setFill, .* setLink, setCustomGeometry/);
    expect(lines[2]).toMatch(/^- insert: addElement, addPicture, addMedia, addTable, addChart/);
    expect(lines.flatMap((line) => line.split(": ")[1]?.split(", ")).sort()).toEqual(
      CANONICAL_APPLY_TXN_OP_NAMES.toSorted(),
    );
    expect(CANONICAL_APPLY_TXN_OP_NAMES.join()).toMatch(
      /setShapeGeometry,setCustomGeometry,.*,setSlideLayout,moveSlide,setBackground/,
    );

    const message = refusalOf(await openSampleDeck(), { op: "toString" });
    expect(message).toMatch(
      /^unknown op "toString"\. Supported ops: \[deleteElement, setFill, setStroke, setText, .* applyTheme/,
    );
    expect(message).not.toContain("pasteSlide");
  });
});
