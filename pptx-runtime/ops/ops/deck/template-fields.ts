/** What the shapes and slots of a template family write into its masters and layouts, held to the file format. */
import { z } from "zod";
import { FOUR_SIDES } from "../../fields.ts";
import { FILE_NUMBER } from "../../ranges.ts";
import { ELEMENT_KINDS } from "../insert/add-element.ts";
import { SENT_PARAGRAPHS } from "../insert/new-paragraphs.ts";

const SLOT = z.object({
  offset: z.object({ x: FILE_NUMBER, y: FILE_NUMBER, cx: FILE_NUMBER, cy: FILE_NUMBER }),
  paragraphs: SENT_PARAGRAPHS.optional(),
});

const BODY_PROPERTIES = z.object({
  wrap: z.enum(["square", "none"]),
  anchor: z.enum(["t", "ctr", "b"]),
  insetsEmu: FOUR_SIDES,
});

const ELEMENTS = z.array(
  SLOT.extend({
    kind: z
      .string()
      .refine(
        (kind) => ELEMENT_KINDS.has(kind),
        'expected "textbox" or a preset geometry name: rect, roundRect, ellipse, …',
      ),
    bodyPr: BODY_PROPERTIES.partial().optional(),
  }),
);

export const TEMPLATE_CONTENT = z.object({
  elements: ELEMENTS.optional(),
  layouts: z.array(z.object({ elements: ELEMENTS.optional(), slots: z.array(SLOT) })),
});
