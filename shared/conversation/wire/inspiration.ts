/** The gallery of ready-made requests, each with an example of what comes of it. */
import { z } from "zod";

/** The prefix of the examples' files, which pages address like uploads. */
export const EXAMPLE_PREFIX = "/examples/";

export const INSPIRATION_CATEGORIES = ["汇报总结", "市场销售", "财务分析", "人事行政", "产品项目", "教育培训"] as const;

const ProductTypeSchema = z.enum(["ppt", "xlsx", "markdown", "html", "image"]);
export type ProductType = z.infer<typeof ProductTypeSchema>;

/** The build's description of an example that it has made. */
export const ExampleSchema = z.object({
  /** For a presentation: the name of its style, and the titles of its pages. */
  style: z.string().optional(),
  pages: z.array(z.string()).optional(),
});
export type Example = z.infer<typeof ExampleSchema>;

const InspirationProductSchema = z.object({
  type: ProductTypeSchema,
  name: z.string(),
  path: z.string(),
  /** For a presentation: the name of its style, and a picture of each page. */
  style: z.string().optional(),
  pages: z
    .array(z.object({ slideId: z.string(), pageNumber: z.int(), title: z.string().optional(), path: z.string() }))
    .optional(),
});
export type InspirationProduct = z.infer<typeof InspirationProductSchema>;

/** The agent that does the work, or an expert of the market, whose id begins with "expert-". */
const TemplateMemberSchema = z.object({
  id: z.string(),
  /** A second id, used by lists that give an expert another one. */
  catId: z.string().optional(),
  name: z.string(),
  icon: z.string(),
});
export type TemplateMember = z.infer<typeof TemplateMemberSchema>;

export const InspirationTemplateSchema = z.object({
  id: z.string(),
  title: z.string(),
  summary: z.string(),
  /** The text of the request, with blanks to fill in. */
  prompt: z.string(),
  /** The names of skills. */
  skills: z.array(z.object({ id: z.string(), icon: z.string().optional() })),
  agents: z.array(TemplateMemberSchema),
  /** The tags, which include the category. */
  tags: z.array(z.string()),
  products: z.array(InspirationProductSchema),
  /** A picture of the first result. */
  cover: z.string().optional(),
  /** Addresses of pictures that serve as a reference for a poster. */
  referenceImages: z.array(z.string()).optional(),
  /** The address of a short part of a piece of music. */
  previewUrl: z.string().optional(),
});
export type InspirationTemplate = z.infer<typeof InspirationTemplateSchema>;

/** Fields that are left out don't restrict the result. */
export const InspirationQuerySchema = z.object({
  category: z.string().optional(),
  keyword: z.string().optional(),
  productType: z.string().optional(),
});
