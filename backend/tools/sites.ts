/** The tools for web pages of the person. Their files are written with the normal tools. */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { SITE_INDEX, SITE_NAME_MAX_LENGTH } from "../../shared/conversation/index.ts";
import { siteFolder } from "../files/index.ts";
import { allSites, releaseSite } from "../sites/index.ts";
import { defineTool } from "./tool.ts";

const RULES = `- ${SITE_INDEX} is where it begins. Styles, scripts, pictures and further pages may lie beside it, named by relative paths.
- It gets no network. Carry everything in the folder. Only ECharts may be named by its CDN address: a copy takes its place.
- localStorage works, and is this page's own: keep there what the person enters, and read it back at the start. You never get to see it: where you will need it, give the page a button that copies it for them to paste here.
- Ask and confirm within the page, not with alert, confirm or prompt. Printing, downloads and new windows do nothing: for an export, copy the text.
- It is seen in a panel 400 to 800 px wide, and in a browser.`;

export const createSite = defineTool({
  name: "create_site",
  description:
    "Begins a web page that the person keeps and uses, such as a tool, a tracker, a dashboard or an event page. Answers the folder for its files, and the rules for them. They see nothing before release_site.",
  input: z.object({}),
  run(_, { backend }) {
    const siteId = randomUUID();
    return `siteId ${siteId}\nWrite its files with write_file to ${siteFolder(backend.settings, siteId)}\n${RULES}`;
  },
});

export const listSites = defineTool({
  name: "list_sites",
  description:
    "Lists the person's web pages with the folders of their files. To change one, edit those and call release_site again.",
  input: z.object({}),
  run: (_, { backend }) =>
    JSON.stringify(
      allSites(backend).map(({ id, name }) => ({ siteId: id, name, folder: siteFolder(backend.settings, id) })),
    ),
});

export const releaseSiteTool = defineTool({
  name: "release_site",
  description:
    "Gives the person a web page as its files are now: on a card under your answer, under 我的网页 in the sidebar, and beside the conversation where there is room. Call it when the page is ready, and after each change.",
  input: z.object({
    siteId: z.uuid(),
    name: z
      .string()
      .trim()
      .min(1)
      .max(SITE_NAME_MAX_LENGTH)
      .describe("A few words, in the person's language. The same again leaves it the name that they gave it"),
  }),
  async run({ siteId, name }, { backend, thread, reply }) {
    const site = await releaseSite(backend, { id: siteId, name, threadId: thread.id });
    reply.add({ type: "site_ready", site });
    return `The person has ${site.name}, revision ${site.revision}. It opens from the card under your answer.`;
  },
});
