/** What the build has made to show what comes of a template. Without a build there is nothing, and that is no failure. */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { unlessMissing } from "../../pptx-runtime/host-services/index.ts";
import {
  EXAMPLE_PREFIX,
  type Example,
  ExampleSchema,
  type InspirationTemplate,
  type ProductType,
} from "../../shared/conversation/index.ts";
import { compact } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";

type Shown = Pick<InspirationTemplate, "products" | "cover">;

const EXTENSIONS = { ppt: "pptx", xlsx: "xlsx", markdown: "md", html: "html", image: "svg" } as const;

export async function readExamples({ settings: { examplesFolder } }: Backend): Promise<Map<string, Example>> {
  const text = examplesFolder && (await unlessMissing(readFile(join(examplesFolder, "examples.json"), "utf8")));
  return new Map(text ? Object.entries(z.record(z.string(), ExampleSchema).parse(JSON.parse(text))) : []);
}

interface Asked {
  readonly id: string;
  readonly title: string;
  readonly type: ProductType;
}

export function productOf({ id, title, type }: Asked, { style, pages }: Example): Shown {
  const at = (name: string) => `${EXAMPLE_PREFIX}${id}/${name}`;
  const file = at(`example.${EXTENSIONS[type]}`);
  const slides = pages?.map((page, index) => ({
    slideId: `slide-${index + 1}`,
    pageNumber: index + 1,
    title: page,
    path: at(`page-${index + 1}.webp`),
  }));
  return compact({
    products: [
      compact({ type, name: `${title}.${EXTENSIONS[type]}`, path: slides?.[0]?.path ?? file, style, pages: slides }),
    ],
    cover: type === "image" ? file : at("cover.webp"),
  });
}
