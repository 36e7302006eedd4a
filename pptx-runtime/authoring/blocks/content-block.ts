/** The schema by which agents describe a page's content. It has no positions: the layout follows from the content. */
import { z } from "zod";

const text = (most: number) => z.string().trim().min(1).max(most);
const listOf = <Item extends z.ZodType>(item: Item, most: number) => z.array(item).min(1).max(most);

const textRoleSchema = z.enum(["title", "subtitle", "body", "note"]);

export const contentBlockSchema = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("text"), text: text(600), role: textRoleSchema.optional() }),
  z.object({ kind: z.literal("bullets"), items: listOf(text(300), 10), numbered: z.boolean().optional() }),
  z.object({ kind: z.literal("callout"), text: text(400) }),
  z.object({
    kind: z.literal("kpi"),
    items: listOf(z.object({ label: text(60), value: text(24), note: text(80).optional() }), 4),
  }),
  z.object({
    kind: z.literal("cards"),
    items: listOf(z.object({ title: text(60), body: text(300) }), 8),
    columns: z.literal([2, 3, 4]).optional(),
  }),
  z
    .object({
      kind: z.literal("chart"),
      chartKind: z.enum(["bar", "line", "area", "pie", "doughnut"]),
      categories: z.array(text(80)).min(2).max(12),
      series: listOf(z.object({ name: text(80), values: z.array(z.number()).min(2).max(12) }), 4),
      caption: text(80).optional(),
    })
    .refine(({ categories, series }) => series.every(({ values }) => values.length === categories.length), {
      error: "every series needs one value per category",
    }),
  z
    .object({
      kind: z.literal("table"),
      headers: z.array(z.string().trim().max(40)).min(2).max(6),
      rows: listOf(z.array(z.string().trim().max(80)).min(2).max(6), 10),
      caption: text(80).optional(),
    })
    .refine(({ headers, rows }) => rows.every(({ length }) => length === headers.length), {
      error: "every row needs one cell per header",
    }),
]);

export const deckPlanPageSchema = z.object({
  role: text(40),
  /** The page type. Pages that name theirs need no separate page plan. */
  cell: z.int().optional(),
  blocks: z.array(contentBlockSchema).max(12),
});

export type TextBlockRole = z.infer<typeof textRoleSchema>;
export type ContentBlock = z.infer<typeof contentBlockSchema>;
/** The blocks that can be built on a template pack that doesn't describe the looks of its content. */
export type PlainBlock = Exclude<ContentBlock, { kind: "chart" | "table" }>;

export function isPlain(block: ContentBlock): block is PlainBlock {
  return block.kind !== "chart" && block.kind !== "table";
}

export type BlockOf<Kind extends ContentBlock["kind"]> = Extract<ContentBlock, { kind: Kind }>;
export type DeckPlanPage = z.infer<typeof deckPlanPageSchema>;

export function cardColumns({ items, columns = 4 }: BlockOf<"cards">): number {
  return Math.min(columns, items.length);
}
