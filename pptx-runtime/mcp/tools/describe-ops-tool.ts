import { z } from "zod";
import type { OpGroup } from "../../ops/index.ts";
import { okJson, ToolRefusal } from "../framework/results.ts";
import { defineTool } from "../framework/tool.ts";
import { UNIT_PARAM_DOC } from "../ops/deck-units.ts";
import { OFFERED_OPS, unavailableOpMessage } from "../ops/vocabulary.ts";

const ON_PAGE = { slide: "<slideId>" };
const ON_ELEMENT = { ...ON_PAGE, el: "<elementId>" };
const EXAMPLE_TARGETS: Readonly<Record<OpGroup, object | undefined>> = {
  text: ON_ELEMENT,
  element: ON_ELEMENT,
  table: ON_ELEMENT,
  insert: ON_PAGE,
  slide: ON_PAGE,
  deck: undefined,
};

const OPERATION_FORMAT =
  "An op is {op, target?: {slide: stable slideId or 0-based index, el?}, ...the signature's fields}. Fields are flat, never inside args or payload; arrays and objects are real JSON, not strings. Replace the example's ids, text, geometry and style with real ones, and take box coordinates that stay the same from the current page. Send the ops in apply_ops.ops with the latest expectedRevision, and check applied in its result: a successful dispatch does not mean that the edits were applied.";

const TARGETS = {
  apply_ops:
    "Give target.slide for page ops, and target.el as well for existing elements. Deck ops mostly take no target; see their signature. For a child of a group, add group (the group's id) beside op.",
  compose_slide:
    "insertAfterSlideId chooses the place. The tool creates the page and sets target.slide on every op, so omit it. Add more later through apply_ops with the returned slideId. Deck-wide and structural ops are refused.",
  append_slide:
    "The tool creates a new last page and sets target.slide on every op, so omit it. Add more later through apply_ops with the returned slideId. Deck-wide and structural ops are refused.",
};

export const describeOpsTool = defineTool({
  name: "describe_ops",
  kind: "read",
  onPage: true,
  description:
    'Get the exact signatures and complete examples of the ops you name, instead of guessing their fields. Send names as a real JSON array of op names, such as ["addTable","setEffects"].',
  args: { names: z.array(z.string().min(1)).min(1).max(12).describe("Op names from the list in apply_ops.") },
  run({ names }, call) {
    const ops = [...new Set(names)].map((name) => {
      const doc = OFFERED_OPS.get(name);
      if (!doc) throw new ToolRefusal(unavailableOpMessage(name));
      const example = doc.example && { op: name, target: EXAMPLE_TARGETS[doc.group], ...doc.example };
      return { name, group: doc.group, signature: doc.sig, example };
    });
    const { widthPx = 1280, heightPx = 720 } = call.readSnapshot().slides[0] ?? {};
    const units = `${UNIT_PARAM_DOC} This deck's canvas is ${widthPx}×${heightPx}px. Text runs take fontSize and setFont takes font.fontSize, both in px; font.fontSizePt is the escape hatch for points.`;
    return okJson({ ops, operationFormat: OPERATION_FORMAT, targets: TARGETS, units });
  },
});
