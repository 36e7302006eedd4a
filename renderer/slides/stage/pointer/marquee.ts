import { boundsOfPoints, select } from "../../editor/index.ts";
import { elementsWithin } from "../rules/hits.ts";
import { slideNow, stage } from "../store.ts";
import type { Gesture, Pointer } from "./machine.ts";

export function marquee(press: Pointer, kept: readonly string[]): Gesture {
  return {
    move: (pointer) => stage.setState({ marks: { marquee: boundsOfPoints([press, pointer]) } }),
    release(pointer) {
      const caught = elementsWithin(boundsOfPoints([press, pointer]), slideNow()?.nodes ?? []);
      select([...new Set([...kept, ...caught])]);
    },
  };
}
