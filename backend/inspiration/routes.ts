import type { ProductType } from "../../shared/conversation/index.ts";
import { isFoundIn } from "../../shared/index.ts";
import type { Handlers } from "../base/index.ts";
import { POSTER_TEMPLATES, POSTERS } from "./poster-templates.ts";
import { listTemplates } from "./templates.ts";

/** The names for the kinds of results, which don't depend on the template. */
const NAMES: Readonly<Record<ProductType, string>> = {
  ppt: "PPT 幻灯片 演示文稿",
  xlsx: "Excel 电子表格",
  markdown: "文档报告 Word",
  html: "智能网页 HTML",
  image: "图片",
};

export const INSPIRATION_ROUTES = {
  async inspirationTemplates(backend, { query: { category, keyword, productType } }) {
    const templates = (category === POSTERS ? POSTER_TEMPLATES : await listTemplates(backend)).filter(
      ({ title, summary, prompt, tags, products }) =>
        (!category || tags.includes(category)) &&
        (!productType || products.some(({ type }) => type === productType)) &&
        (!keyword || isFoundIn([title, summary, prompt, ...tags, ...products.map(({ type }) => NAMES[type])], keyword)),
    );
    return { data: { templates, total: templates.length } };
  },
} satisfies Partial<Handlers>;
