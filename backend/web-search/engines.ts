/** The requests and answers of each search engine. */
import { z } from "zod";
import type { SearchEngineId } from "../../shared/conversation/index.ts";

export interface FoundPage {
  readonly title: string;
  readonly url: string;
  readonly text: string;
  readonly date?: string | undefined;
}

interface Question {
  readonly address: string;
  readonly headers: Record<string, string>;
  /** The request's body as JSON. Without one, the question is in the address. */
  readonly body?: object;
}

interface Engine {
  readonly ask: (query: string, key: string, count: number) => Question;
  readonly pages: z.ZodType<readonly FoundPage[]>;
}

/** A text. Search engines omit missing ones or send null. */
const text = z
  .string()
  .nullish()
  .transform((given) => given ?? "");
const date = text.transform((given) => given.slice(0, 10) || undefined);
const bearer = (key: string) => ({ authorization: `Bearer ${key}` });

export const ENGINES: Readonly<Record<SearchEngineId, Engine>> = {
  bocha: {
    ask: (query, key, count) => ({
      address: "https://api.bochaai.com/v1/web-search",
      headers: bearer(key),
      body: { query, count, summary: true },
    }),
    pages: z
      .object({
        data: z.object({
          webPages: z.object({
            value: z.array(
              z.object({ name: text, url: z.string(), summary: text, snippet: text, datePublished: date }),
            ),
          }),
        }),
      })
      .transform(({ data }) =>
        data.webPages.value.map((page) => ({
          title: page.name,
          url: page.url,
          text: page.summary || page.snippet,
          date: page.datePublished,
        })),
      ),
  },
  zhipu: {
    ask: (query, key, count) => ({
      address: "https://open.bigmodel.cn/api/paas/v4/web_search",
      headers: bearer(key),
      body: { search_query: query, search_engine: "search_std", search_intent: false, count },
    }),
    pages: z
      .object({
        search_result: z.array(z.object({ title: text, link: text, content: text, publish_date: date })),
      })
      .transform(({ search_result }) =>
        search_result
          .filter(({ link }) => link)
          .map(({ title, link, content, publish_date }) => ({ title, url: link, text: content, date: publish_date })),
      ),
  },
  tavily: {
    ask: (query, key, count) => ({
      address: "https://api.tavily.com/search",
      headers: bearer(key),
      body: { query, max_results: count },
    }),
    pages: z
      .object({ results: z.array(z.object({ title: text, url: z.string(), content: text, published_date: date })) })
      .transform(({ results }) =>
        results.map(({ title, url, content, published_date }) => ({ title, url, text: content, date: published_date })),
      ),
  },
  brave: {
    ask: (query, key, count) => ({
      address: `https://api.search.brave.com/res/v1/web/search?${new URLSearchParams({ q: query, count: `${count}` })}`,
      headers: { accept: "application/json", "x-subscription-token": key },
    }),
    pages: z
      .object({
        // The results. Undefined if there are none.
        web: z
          .object({ results: z.array(z.object({ title: text, url: z.string(), description: text, page_age: date })) })
          .optional(),
      })
      .transform(({ web }) =>
        (web?.results ?? []).map(({ title, url, description, page_age }) => ({
          title,
          url,
          // The search engine marks the search terms, which is removed.
          text: description.replace(/<\/?strong>/g, ""),
          date: page_age,
        })),
      ),
  },
};
