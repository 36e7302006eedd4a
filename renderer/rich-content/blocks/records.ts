/** The blocks that agents can put into a message. Models make mistakes, so invalid optional fields are ignored. */
import { z } from "zod";

const optional = <Schema extends z.ZodType>(schema: Schema) => schema.optional().catch(undefined);
const text = optional(z.string());
const id = z.union([z.string().min(1), z.number().transform(String)]);
const listOf = <Schema extends z.ZodType>(item: Schema) =>
  z
    .array(optional(item))
    .catch([])
    .transform((items) => items.filter((entry) => entry !== undefined));
const block = <Kind extends string, Shape extends z.ZodRawShape>(kind: Kind, shape: Shape) =>
  z.object({ id, kind: z.literal(kind), title: text, ...shape });

const OptionSchema = z.object({
  id,
  label: z.string(),
  emoji: text,
  description: text,
  /** If this option is selected, the person can enter a text. */
  customInput: optional(z.boolean()),
});
export type ChoiceOption = z.infer<typeof OptionSchema>;

const KnownBlockSchema = z.discriminatedUnion("kind", [
  block("card", {
    bodyMarkdown: text,
    tone: optional(z.enum(["info", "success", "warning", "danger"])),
    fields: listOf(z.object({ label: z.string(), value: z.union([z.string(), z.number()]) })),
  }),
  block("diff", { diff: z.string() }),
  block("checklist", {
    items: listOf(z.object({ id: optional(id), text: z.string(), checked: optional(z.boolean()) })),
  }),
  block("media_gallery", { items: listOf(z.object({ url: z.string(), alt: text, caption: text })) }),
  block("audio", { url: z.string(), text }),
  block("file", { url: z.string(), fileName: text }),
  block("html_widget", { html: z.string(), height: optional(z.number().positive().max(5000)) }),
  block("interactive", {
    interactiveType: z.enum(["select", "multi-select", "confirm"]).catch("select"),
    description: text,
    options: listOf(OptionSchema),
    maxSelect: optional(z.int().positive()),
    messageTemplate: text,
    groupId: text,
  }),
]);

const UnknownBlockSchema = z
  .object({ id, kind: z.string() })
  .refine(({ kind }) => !KnownBlockSchema.options.some((known) => known.shape.kind.value === kind))
  .transform((unknown) => ({ id: unknown.id, kind: "unknown" as const, givenKind: unknown.kind }));

export const RichFenceSchema = z.object({
  v: z.literal(1),
  blocks: listOf(z.union([KnownBlockSchema, UnknownBlockSchema])),
});

export type RichBlock = z.infer<typeof RichFenceSchema>["blocks"][number];
export type BlockOf<Kind extends RichBlock["kind"]> = Extract<RichBlock, { kind: Kind }>;
