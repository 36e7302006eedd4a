/** The tools of the signed-in account. */
import { z } from "zod";
import { api } from "../../editor/index.ts";
import { t } from "./labels.ts";
import { defineTool, type ToolContext, unlessStopped } from "./tool.ts";

const isOffered = ({ cloud }: ToolContext) => cloud.tools;
const search = z.object({ query: z.string().min(1).max(2000) });

function told({ error, ...answer }: { readonly error?: string | undefined }): string {
  if (error) throw new Error(error);
  return JSON.stringify(answer);
}

export const CLOUD_TOOLS = [
  defineTool({
    name: "web_search",
    label: t.webSearch,
    description: "Searches the web.",
    input: search,
    isOffered,
    run: ({ query }, call) => unlessStopped(call, api.webSearch(query)).then(told),
  }),
  defineTool({
    name: "image_search",
    label: t.imageSearch,
    description: "Finds pictures, whose addresses add_picture and generate_page take.",
    input: search,
    isOffered,
    run: ({ query }, call) => unlessStopped(call, api.imageSearch(query)).then(told),
  }),
  defineTool({
    name: "generate_image",
    label: t.generateImage,
    description: "Makes a picture from a description, and answers its address.",
    input: z.object({ prompt: z.string().min(1), aspectRatio: z.string().optional().describe('Such as "16:9"') }),
    isOffered,
    run: (request, call) => unlessStopped(call, api.generateImage(request)).then(told),
  }),
  defineTool({
    name: "analyze_media",
    label: t.analyzeMedia,
    description: "Answers a question about pictures, audio or video at public https addresses.",
    input: z.object({ mediaUrls: z.array(z.string()).min(1), requirements: z.string().min(1) }),
    isOffered,
    run: (request, call) => unlessStopped(call, api.analyzeMedia(request)).then(told),
  }),
];
