import { expectTypeOf, test } from "vitest";
import type { z } from "zod";
import type { RenderNode, RenderSlide } from "../index.ts";
import type { singleNode } from "./nodes.ts";
import type { slideRecord } from "./slide.ts";

type KeysOf<Union> = Union extends unknown ? keyof Union : never;
/** The fields with further nodes, which are checked separately. */
type NodeLists = "children" | "nodes" | "over";
type FieldOf<Union, Key> = Union extends unknown ? Union[Key & keyof Union] : never;

/** The keys at any depth that `Built` has but `Checked` doesn't. */
type Unlisted<Built, Checked> = Built extends readonly (infer Item)[]
  ? Unlisted<Item, FieldOf<Checked, number>>
  : Built extends object
    ? {
        [Key in Exclude<keyof Built, NodeLists>]: Key extends KeysOf<Checked>
          ? Unlisted<Built[Key], FieldOf<Checked, Key>>
          : Key;
      }[Exclude<keyof Built, NodeLists>]
    : never;

// The schema doesn't allow other fields. If one from the renderer were missing in it, the page would refuse all slides
// with this field.
test("the wire lists all that the renderer may build", () => {
  expectTypeOf<RenderNode>().toExtend<z.input<typeof singleNode>>();
  expectTypeOf<Unlisted<RenderNode, z.input<typeof singleNode>>>().toBeNever();
  expectTypeOf<Unlisted<RenderSlide, z.input<typeof slideRecord>>>().toBeNever();
});
