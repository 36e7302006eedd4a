/** The gallery of ready-made requests, each with an example of what comes of it. */
import { z } from "zod";

/** Under it lie the examples' files. A page names them like uploads. */
export const EXAMPLE_PREFIX = "/examples/";

export const INSPIRATION_CATEGORIES = ["汇报总结", "市场销售", "财务分析", "人事行政", "产品项目", "教育培训"] as const;

const ProductTypeSchema = z.enum(["ppt", "xlsx", "markdown", "html", "image"]);
export type ProductType = z.infer<typeof ProductTypeSchema>;

/** What the build says of an example that it has made. */
export const ExampleSchema = z.object({
  /** Of a presentation: its look, and the titles of its pages. */
  style: z.string().optional(),
  pages: z.array(z.string()).optional(),
});
export type Example = z.infer<typeof ExampleSchema>;

const InspirationProductSchema = z.object({
  type: ProductTypeSchema,
  name: z.string(),
  path: z.string(),
  /** Of a presentation: the style in which it is made, and a picture of each page. */
  style: z.string().optional(),
  pages: z
    .array(z.object({ slideId: z.string(), pageNumber: z.int(), title: z.string().optional(), path: z.string() }))
    .optional(),
});
export type InspirationProduct = z.infer<typeof InspirationProductSchema>;

/** Who does the work: an agent, or an expert of the market, whose id begins with "expert-". */
const TemplateMemberSchema = z.object({
  id: z.string(),
  /** A second id, for lists that give an expert another one. */
  catId: z.string().optional(),
  name: z.string(),
  icon: z.string(),
});
export type TemplateMember = z.infer<typeof TemplateMemberSchema>;

export const InspirationTemplateSchema = z.object({
  id: z.string(),
  title: z.string(),
  summary: z.string(),
  /** With blanks to fill in. */
  prompt: z.string(),
  /** By their names. */
  skills: z.array(z.object({ id: z.string(), icon: z.string().optional() })),
  agents: z.array(TemplateMemberSchema),
  /** Its category is among them. */
  tags: z.array(z.string()),
  products: z.array(InspirationProductSchema),
  /** A picture of the first product. */
  cover: z.string().optional(),
  /** Addresses of pictures that a poster goes by. */
  referenceImages: z.array(z.string()).optional(),
  /** The address of a few bars of a piece of music. */
  previewUrl: z.string().optional(),
});
export type InspirationTemplate = z.infer<typeof InspirationTemplateSchema>;

/** What is left out narrows nothing. */
export const InspirationQuerySchema = z.object({
  category: z.string().optional(),
  keyword: z.string().optional(),
  productType: z.string().optional(),
});
